#include "rtc/sessions/mnf/VideoStream.h"

#include "rtc/mvd/Mvd.h"

namespace rtc::mnf {

VideoStream::VideoStream(const Context& context, const std::vector<std::string>& codecNames,
                         std::shared_ptr<PortPool> ports)
    : Stream(Medium::Video, std::move(ports)), _bandwidth(context.settings().video),
      _codecs(context, codecNames, _bandwidth), _rpsi(context.settings().video.vp8Rpsi, _codecs),
      _red(context.settings().video, _codecs.formats(Phase::Local)), _rtx(context.settings().video.nack, _codecs, _red),
      _rtcpMux("Video RTCP Mux", RtcpMux, context.settings().video.rtcpMux, Mvd_RtcpEnableMux),
      _nack("Video NACK", Nack, context.settings().video.nack, Mvd_TptEnableNack),
      _tmmbr("Video TMMBR", Tmmbr, context.settings().video.tmmbr, Mvd_TptEnableTmmbr),
      _orientation(VideoOrientation, context.settings().video.orientation),
      _pictureId(PictureId, context.settings().video.pictureId) {
    setUnits(_codecs,
             {&_red, &_bandwidth, &_rpsi, &_codecs, &_rtx, &_rtcpMux, &_nack, &_tmmbr, &_orientation, &_pictureId});
}

void VideoStream::stop() {
    Mvd_ProcStop(id());
    setDirection({false, false});
}

void VideoStream::redirect(const Endpoint& remote) {
    Mvd_ProcStop(id());
    Mvd_SetRmtAddr(id(), remote.address.host, remote.port);
}

void VideoStream::setDirection(sdp::Direction direction) {
    Mvd_TptSetRecv(id(), direction.receives);
    Mvd_TptSetSend(id(), direction.sends);
}

} // namespace rtc::mnf
