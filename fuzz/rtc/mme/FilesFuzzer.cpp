#include "rtc/mdm/Capabilities.h"
#include "rtc/mdm/ParameterTables.h"
#include "rtc/mme/Provision.h"
#include "rtc/mme/common/FlatCommands.h"
#include "rtc/src/zos/Log.h"

#include <cstdlib>
#include <fuzzer/FuzzedDataProvider.h>

namespace {

using namespace rtc;

/// What was loaded is printed so that it loads the same again.
void provisionFile(const ZOS_INI& ini) {
    mme::Provision loaded, again;
    loaded.load(ini, "x86_64", 0x060100);
    const ZOS_INI printed = ZOS_INI::parse(loaded.print("x86_64"));
    if (!mme::Provision::hasRightVersion(printed))
        std::abort();
    again.load(printed, "iPad", 0);
    if (*again.find("audio.codec") != *loaded.find("audio.codec"))
        std::abort();
}

void checkCaps(const MdmVideoCaps& caps) {
    if (caps.width < 0 || caps.height < 0 || caps.width % 16 != 0 || caps.height % 16 != 0)
        std::abort();
}

/// Whatever the parameters and the request, a size is a size.
void parameterFiles(ZOS_INI ini, std::string_view sources, FuzzedDataProvider& input) {
    // A fuzzer would hardly find the keys, so it is also handed their values.
    for (const IniRow& row : mdm::parameterRows()) {
        if (input.ConsumeBool())
            ini.put("Numbers", row.key,
                    std::to_string(input.ConsumeIntegral<int>() >> input.ConsumeIntegralInRange(0, 31)));
    }
    mdm::Parameters parameters;
    parameters.loadSources(sources);
    for (const auto& section : ini.sections())
        parameters.load(mdm::ParameterSet::Remote, ini, section.name);

    const mdm::Capabilities capabilities(parameters);
    uint32_t level = 0;
    checkCaps(capabilities.receive(false, level));
    checkCaps(capabilities.send({input.ConsumeIntegral<int>(), input.ConsumeIntegral<int>(),
                                 input.ConsumeIntegral<uint32_t>(), input.ConsumeIntegral<uint32_t>()}));
}

int command(uint32_t, const std::string&, int, bool, float) {
    return ZOS_OK;
}

} // namespace

// The same bytes as "mme.ini", "mdm.ini", "mdm.eft" and a command file.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    Zos_CfgSetLogLevel(0);
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    FuzzedDataProvider input(data, size);
    const ZOS_INI ini = ZOS_INI::parse(text);
    provisionFile(ini);
    parameterFiles(ini, text, input);
    runCommands({{"C", streamCommand(command)}}, 1, text);
    return 0;
}
