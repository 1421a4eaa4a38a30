#include "rtc/mvc/engine/EngineObserver.h"

namespace rtc::mvc {

using qivmme::VoiceEvent;

void EngineObserver::onVoiceEvent(int channel, VoiceEvent event) {
    switch (event) {
    case VoiceEvent::FirstPacket:
        return post(channel, {.id = MVC_EVNT_RECV_STARTED});
    case VoiceEvent::RtpTimedOut:
        return post(channel, {.id = MVC_EVNT_RECV_TIMEOUT});
    case VoiceEvent::PacketsAgain:
        return post(channel, {.id = MVC_EVNT_RECV_AGAIN});
    case VoiceEvent::RtcpTimedOut:
        return post(channel, {.id = MVC_EVNT_RTCP_TIMEOUT});
    case VoiceEvent::PlayoutDeviceFailed:
        return post(channel, {.id = MVC_EVNT_OUTPUT_ERROR});
    case VoiceEvent::RecordingDeviceFailed:
        return post(channel, {.id = MVC_EVNT_INPUT_ERROR});
    }
}

void EngineObserver::onRtcpApplicationData(int channel, uint8_t subtype, uint32_t name, ByteSpan data) {
    post(channel, {.id = MVC_EVNT_RTCP_APP, .subtype = subtype, .name = name, .data = {data.begin(), data.end()}});
}

void EngineObserver::onDevicesUsable(bool usable) {
    post(qivmme::AllChannels, {.id = usable ? MVC_EVNT_RESUMED : MVC_EVNT_INTERRUPTED});
}

void EngineObserver::onFileEnded(int channel) {
    post(channel, {.id = MVC_EVNT_SOUND_ENDED});
}

void EngineObserver::post(int channel, MvcEvnt event) {
    _task.post([this, channel, event = std::move(event)] { _receiver(channel, event); });
}

} // namespace rtc::mvc
