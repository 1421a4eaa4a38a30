#include "rtc/mvd/core/VoiceLink.h"

#include "rtc/mvc/MvcForVideo.h"
#include "rtc/mvd/core/Log.h"

#include <utility>

namespace rtc::mvd {

int VoiceLink::AudioSyncEnable(bool on) {
    qivmme::VoiceEngine* engine = nullptr;
    if (int channel = NoChannel; on && Mvcw_GetVoeChannel(0, engine, channel) != ZOS_OK)
        engine = nullptr;
    if (std::exchange(_bound, engine) != engine)
        _base.SetVoiceEngine(engine);
    return on && !engine ? mvdLog.failure("%s get voe engine. %p.", __func__, static_cast<void*>(engine)) : ZOS_OK;
}

std::optional<int> VoiceLink::channelOf(uint32_t voiceStream) const {
    qivmme::VoiceEngine* engine = nullptr;
    int channel = NoChannel;
    if (Mvcw_GetVoeChannel(voiceStream, engine, channel) != ZOS_OK || channel == NoChannel)
        return std::nullopt;
    return channel;
}

std::optional<qivmme::AudioCodec> VoiceLink::recordingCodec(uint32_t fileType) const {
    qivmme::AudioCodec codec;
    return Mvcw_GetCodecByType(fileType, codec) == ZOS_OK ? std::optional(codec) : std::nullopt;
}

} // namespace rtc::mvd
