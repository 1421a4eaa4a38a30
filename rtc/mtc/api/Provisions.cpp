#include "rtc/mtc/api/Provisions.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/src/toolbox/Text.h"
#include "rtc/src/util/Files.h"
#include "rtc/src/util/SafeFile.h"

#include <algorithm>

namespace rtc::mtc {
namespace {

constexpr char ExtensionElement[] = "EXTENSION";
constexpr char ParameterElement[] = "parameter";

auto named(std::string_view name) {
    return [name](const auto& parameter) { return equalsIgnoringCase(parameter.first, name); };
}

} // namespace

ProfileTable Provisions::fields() {
    return {
        {"GENERAL",
         {{"login_on_pc", &_loginOnPc},
          {"manual_ip", &_manualIp},
          {"cur_prof_user", &_currentUser},
          {"temp_dir", &tempFolder}}},
        {"SERVICE",
         {{"dft_reg_realm", &_registrationRealm},
          {"dft_proxy_addr", &_proxyAddress},
          {"dft_auth_in_realm", &_authInRealm},
          {"dft_subs_reg_event", &_subscribesToRegistration},
          {"dft_dtmf_type", &_dtmfType}}},
        {"EMERGENCY", {{"realm", &_emergencyRealm}, {"address", &_emergencyAddress}}},
        {"TEST",
         {{"gui_show_debug", &_showsDebug},
          {"mme_dump_debug", &mmeDumpDebug},
          {"mme_log_level", &mmeLogLevel},
          {"mvd_sync_audio", &syncsAudio}}},
        {"RING", {{"directory", &ringFolder}}},
        {"STATISTICS",
         {{"CommitSessSts", &_commitsStatistics},
          {"ArcTcpMode", &tcpMode},
          {"TotalTransmissionSentByte", &_totalTraffic.transmissionSent},
          {"TotalTransmissionRecvByte", &_totalTraffic.transmissionReceived},
          {"TotalMediaSentByte", &_totalTraffic.mediaSent},
          {"TotalMediaRecvByte", &_totalTraffic.mediaReceived},
          {"DataTransmissionSentByte", &_dataTraffic.transmissionSent},
          {"DataTransmissionRecvByte", &_dataTraffic.transmissionReceived},
          {"DataMediaSentByte", &_dataTraffic.mediaSent},
          {"DataMediaRecvByte", &_dataTraffic.mediaReceived},
          {"VoiceCallLen", &voiceCallLength},
          {"VideoCallLen", &videoCallLength}}},
    };
}

bool Provisions::load(const std::string& folder) {
    Zos_DirMake(folder);
    _path = folder + "/provisions.xml";
    const auto text = Zos_SafeFileLoad(_path);
    if (!text) {
        save();
        return true;
    }
    const auto root = XmlElement::parse(*text);
    if (!root) {
        mtcLog.error("DbtLoad load document fail.");
        return false;
    }
    for (const XmlElement& element : root->children)
        read(element);
    return true;
}

void Provisions::read(const XmlElement& element) {
    for (const ProfileGroup& group : fields()) {
        if (!equalsIgnoringCase(element.name, group.path))
            continue;
        for (const ProfileField& field : group.fields) {
            if (const std::string* value = element.attribute(field.name))
                field.parse(*value);
        }
    }
    if (!equalsIgnoringCase(element.name, ExtensionElement))
        return;
    for (const XmlElement& child : element.children) {
        if (equalsIgnoringCase(child.name, ParameterElement))
            _extensions.insert(_extensions.end(), child.attributes.begin(), child.attributes.end());
    }
}

bool Provisions::save() {
    if (_path.empty())
        return true;
    XmlElement root{"TERMINAL"};
    for (const ProfileGroup& group : fields()) {
        XmlElement& element = root.add(group.path);
        for (const ProfileField& field : group.fields)
            element.attributes.emplace_back(field.name, field.print());
    }
    for (const auto& parameter : _extensions)
        root.obtain(ExtensionElement).add(ParameterElement).attributes.push_back(parameter);
    // Every launch saves, and need not wait for the disk when nothing is new.
    const std::string document = root.print();
    return Zos_SafeFileLoad(_path) == document || Zos_SafeFileSave(_path, document) == ZOS_OK;
}

void Provisions::setCurrentUser(const std::string& user) {
    mtcLog.info("ProvDbSetCurProfUser <%s>.", user.c_str());
    _currentUser = user;
    save();
}

std::optional<std::string> Provisions::extension(std::string_view name) const {
    const auto found = std::ranges::find_if(_extensions, named(name));
    return found == _extensions.end() ? std::nullopt : std::optional(found->second);
}

bool Provisions::setExtension(const std::string& name, const std::string& value) {
    if (!XmlElement::isName(name))
        return false;
    if (const auto found = std::ranges::find_if(_extensions, named(name)); found != _extensions.end())
        found->second = value;
    else
        _extensions.emplace_back(name, value);
    save();
    return true;
}

} // namespace rtc::mtc
