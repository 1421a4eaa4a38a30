#include "rtc/mdm/Capabilities.h"
#include "rtc/mdm/MdmLog.h"
#include "rtc/mdm/MdmStore.h"
#include "rtc/mme/MmeProvision.h"
#include "rtc/mvc/Mvc.h"

using namespace rtc::mdm;
using rtc::mdmLog;

namespace {

/// 0 when there is no measurement to believe.
int echoDelayOf(const Parameters& parameters) {
    constexpr int Shortest = 96;
    constexpr int Longest = 550;
    const int delay = parameters.number("mmp.echo.delay.ms");
    mdmLog.info("MMP Echo delay %d.", delay);
    if (delay > Longest)
        mdmLog.warn("MMP Echo delay %d. Too large to be faithful, hence ignored", delay);
    return delay >= Shortest && delay <= Longest ? delay : 0;
}

/// None for no echo cancellation.
std::optional<uint32_t> aecModeOf(const Parameters& parameters, const MdmVideoCaps* video) {
    // A device that hardly manages its video gets the cheapest canceller.
    if (video && video->frameRate < 8 && Capabilities(parameters).gainsFromSimpleAudio())
        return MVC_AEC_AES;

    const std::string name = parameters.text("mmp.aec.mode");
    if (name.starts_with("NONE"))
        return std::nullopt;
    constexpr std::pair<const char*, MVC_AEC_MODE> Modes[] = {
        {"AES", MVC_AEC_AES}, {"SDE", MVC_AEC_ADAPTIVE_SDE}, {"FDE", MVC_AEC_ADAPTIVE_FDE},
        {"OS", MVC_AEC_OS},   {"AEC", MVC_AEC_NORMAL},
    };
    for (const auto& [prefix, mode] : Modes) {
        if (name.starts_with(prefix))
            return mode;
    }
    return Mme_CfgValueId("audio.aec.mode");
}

void applyEchoCancellation(const Parameters& parameters, const MdmVideoCaps* video) {
    const int delay = echoDelayOf(parameters);
    const auto mode = aecModeOf(parameters, video);
    if (!mode) {
        Mvc_DspSetAecEnable(false);
        return;
    }
    Mvc_DspSetAecMode(*mode);
    Mvc_DspSetAecDelay(delay);
    uint32_t suppression = 0;
    if (mode == MVC_AEC_ADAPTIVE_SDE) {
        suppression = video ? 2 : 1;
        Mvc_DspSetAecInitSuppMode(suppression);
    }
    mdmLog.info("Apply aec: type %d, delay %d, supp %d", *mode, delay, suppression);
}

} // namespace

int Mdm_ApplyAudioParms(const MdmVideoCaps* video, uint32_t voiceStream) {
    applyEchoCancellation(*currentParameters(), video);
    MvcCdcCfg codec;
    Mvc_GetSendCdc(voiceStream, codec);
    if (codec.name == "AMR")
        Mvc_ArsSetParm(voiceStream, 17000, 42000);
    else if (codec.name == "opus")
        Mvc_ArsSetParm(voiceStream, 20000, 76000);
    return ZOS_OK;
}
