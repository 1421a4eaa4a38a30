#include "rtc/sessions/mnf/AudioStream.h"

#include "rtc/mvc/Mvc.h"

namespace rtc::mnf {

AudioStream::AudioStream(const Context& context, const std::vector<std::string>& codecNames,
                         std::shared_ptr<PortPool> ports)
    : Stream(Medium::Audio, std::move(ports)), _codecs(context, codecNames),
      _red(context.settings().voice, _codecs.localFormats()), _dtmf(context.settings().voice.dtmfPayload, _codecs),
      _rtcpMux("Audio RTCP Mux", RtcpMux, context.settings().voice.rtcpMux, Mvc_RtcpEnableMux),
      _nack("Audio NACK", Nack, context.settings().voice.nack, Mvc_TptEnableNack) {
    setUnits(_codecs, {&_red, &_codecs, &_dtmf, &_rtcpMux, &_nack});
}

void AudioStream::stop() {
    Mvc_SetSend(id(), false);
    Mvc_SetRecv(id(), false);
}

void AudioStream::redirect(const Endpoint& remote) {
    Mvc_SetSend(id(), false);
    Mvc_SetRmtAddr(id(), remote.address.host, remote.port);
}

void AudioStream::setDirection(sdp::Direction direction) {
    Mvc_SetRecv(id(), direction.receives);
    Mvc_SetSend(id(), direction.sends);
}

} // namespace rtc::mnf
