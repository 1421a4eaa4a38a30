#include "rtc/mdm/ParameterFiles.h"

#include "rtc/mdm/MdmLog.h"
#include "rtc/src/base64/Base64.h"
#include "rtc/src/toolbox/Text.h"
#include "rtc/src/util/Files.h"
#include "rtc/src/util/SafeFile.h"

#include <algorithm>

namespace rtc::mdm {
namespace {

using enum ParameterSet;

/// The name of the section that a parameter server would write for exactly this device and system version.
std::optional<std::string> deviceKeyOf(const MmeDeviceInfo& device) {
    constexpr size_t LongestJoined = 1023;
    constexpr size_t LongestEncodable = 768;
    const std::string joined = device.model + "Apple" + device.hwMachine + device.osVersion;
    if (joined.size() <= LongestEncodable)
        return encodeBase64(joined, Base64Alphabet::UrlSafe);
    mdmLog.error(joined.size() > LongestJoined ? "overwrite device key buf" : "base64 failed");
    return std::nullopt;
}

class Loader {
public:
    Loader(Parameters& parameters, const std::string& folder, std::string model, std::string deviceKey)
        : _parameters(parameters), _iniPath(folder + "/mdm.ini"), _sourcesPath(folder + "/mdm.eft"),
          _model(std::move(model)), _deviceKey(std::move(deviceKey)) {}

    int load() {
        const Outcome first = read();
        if (first == Outcome::Loaded)
            return ZOS_OK;
        if (first == Outcome::Invalid)
            mdmLog.warn(" '%s' not exist or invalid", _iniPath.c_str());
        if (first == Outcome::WithoutSets)
            mdmLog.warn(" '%s' not exist device spec", _iniPath.c_str());

        if (Mdm_Save() != ZOS_OK)
            return first == Outcome::Outdated ? mdmLog.failure("save '%s' failed", _iniPath.c_str())
                                              : mdmLog.failure("save ini failed");
        return read() == Outcome::Loaded ? ZOS_OK : mdmLog.failure("reset '%s' failed", _iniPath.c_str());
    }

private:
    enum class Outcome { Loaded, Invalid, Outdated, WithoutSets };

    Outcome read() {
        constexpr uint32_t HighestLocalVersion = 31;
        renewSources();
        const ZOS_INI ini = ZOS_INI::load(_iniPath);
        if (ini.sections().empty())
            return Outcome::Invalid;
        const auto localVersion = parseNumber<uint32_t>(ini.get(sectionOf(Local), "mmp.version", "0"));
        if (!localVersion || *localVersion > HighestLocalVersion) {
            mdmLog.warn(" '%s' is invalid", sectionOf(Local));
            return Outcome::Invalid;
        }
        if (!Parameters::hasRightVersion(ini)) {
            _parameters.load(Remote, ini, sectionOf(Remote));
            return Outcome::Outdated;
        }

        const bool hadSets = readSets(ini);
        if (has(ini, _deviceKey)) {
            _parameters.load(Remote, ini, _deviceKey);
            mdmLog.info("reset device spec '%s' finished", _iniPath.c_str());
            return Outcome::Outdated;
        }
        if (!hadSets)
            return Outcome::WithoutSets;
        mdmLog.info("read '%s' finished", _iniPath.c_str());
        return Outcome::Loaded;
    }

    /// True when the file has any.
    bool readSets(const ZOS_INI& ini) {
        bool any = false;
        const auto readSet = [&](ParameterSet set, std::string_view section, const char* name) {
            if (!has(ini, section))
                return;
            _parameters.load(set, ini, section);
            mdmLog.info("load device %s mmp", name);
            any = true;
        };
        readSet(General, sectionOf(General), "general");
        readSet(Local, sectionOf(Local), "local");
        readSet(Remote, sectionOf(Remote), "remote");
        readSet(Manual, sectionOf(Manual), "manual");
        readSet(Top10, sectionOf(Top10), "topten");
        readSet(Top10, _model, "model");
        if (_parameters.numberIn(Remote, "mmp.version") == 0)
            _parameters.load(Remote, ini, _model);
        return any;
    }

    static bool has(const ZOS_INI& ini, std::string_view section) {
        return std::ranges::find(ini.sections(), section, &ZOS_INI::Section::name) != ini.sections().end();
    }

    /// The file only differs from what we write when it can't be written.
    void renewSources() {
        const bool saved = Zos_FileSave(_sourcesPath, _parameters.printSources()) == ZOS_OK;
        const auto text = Zos_FileLoad(_sourcesPath);
        if (!saved || !text)
            mdmLog.error("create '%s' failed", _sourcesPath.c_str());
        // A full disk leaves an empty file, which is nobody's choice of sources.
        if (text && !text->empty())
            _parameters.loadSources(*text);
    }

    int Mdm_Save() const {
        if (Zos_SafeFileSave(_iniPath, _parameters.print(_model)) != ZOS_OK)
            return mdmLog.failure("create '%s' failed", _iniPath.c_str());
        mdmLog.info("save '%s' finished", _iniPath.c_str());
        return ZOS_OK;
    }

    Parameters& _parameters;
    const std::string _iniPath;
    const std::string _sourcesPath;
    const std::string _model;
    const std::string _deviceKey;
};

} // namespace

int Mdm_Load(Parameters& parameters, const std::string& folder, const MmeDeviceInfo& device) {
    const auto deviceKey = deviceKeyOf(device);
    return deviceKey ? Loader(parameters, folder, device.hwMachine, *deviceKey).load() : ZOS_FAILED;
}

} // namespace rtc::mdm
