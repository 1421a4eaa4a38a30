#include "tests/rtc/media/video/support/Station.h"

#include "rtc/media/devices/video/VideoSources.h"
#include "tests/rtc/media/video/support/VideoSamples.h"

#include <stdexcept>

namespace support {

using namespace qivmme;

Station::Station(VideoEngine& engine, std::string name, const VideoCodec& codec)
    : _engine(engine), _name(std::move(name)) {
    const std::string renderId = "shown:" + _name;
    const bool failed =
        engine.base().CreateChannel(channel) || engine.codec().SetSendCodec(channel, codec, true) ||
        engine.codec().SetReceiveCodec(channel, codec) ||
        engine.codec().SetReceiveCodec(channel, {VideoCodecType::Red, "red", RedPayloadType}) ||
        engine.codec().SetReceiveCodec(channel, {VideoCodecType::Ulpfec, "ulpfec", FecPayloadType}) ||
        engine.capture().AllocateCaptureDevice(_name, capture) || engine.capture().StartCapture(capture, {}) ||
        engine.capture().ConnectCaptureDevice(capture, channel) || engine.render().AddRenderer(channel) ||
        engine.render().SetRenderUniqueId(channel, renderId) || engine.render().StartRender(channel) ||
        Mdl_VideoRenderStart(this, 0) || Mdl_VideoRenderAdd(this, renderId, 0, 0) ||
        engine.base().StartReceive(channel) || engine.base().StartSend(channel);
    if (failed)
        throw std::runtime_error("video engine error " + std::to_string(engine.base().LastError()));
}

Station::~Station() {
    _engine.base().DeleteChannel(channel);
    _engine.capture().ReleaseCaptureDevice(capture);
    Mdl_VideoRenderStop(this);
}

void Station::sendTo(Wire wire) {
    _engine.network().DeregisterSendTransport(channel);
    _wire = std::move(wire);
    _engine.network().RegisterSendTransport(channel, *this);
}

void Station::sendTo(const Station& peer) {
    sendTo([&network = _engine.network(), to = peer.channel](rtc::ByteSpan packet, uint32_t) {
        network.ReceivedRTPPacket(to, packet);
    });
}

void Station::feed(I420Frame picture) const {
    inputFrame(_name, std::move(picture));
}

bool Station::sendRtp(int, rtc::ByteSpan packet, uint32_t info) {
    _wire(packet, info);
    return true;
}

void Station::showFrame(const I420Frame& frame, RenderMode) {
    const auto view = _view.lock();
    view->last = frame;
    ++view->count;
    if (view->viewer)
        view->viewer(frame);
}

} // namespace support
