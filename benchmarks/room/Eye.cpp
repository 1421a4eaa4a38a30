#include "benchmarks/room/Eye.h"

#include "benchmarks/room/Meeting.h"
#include "tests/rtc/media/video/support/VideoSamples.h"

#include <utility>

Eye::Eye(support::TestClient& viewer, std::string sender) : _viewer(viewer), _sender(std::move(sender)) {
    const qivmme::VideoCodec codec = support::roomCodec();
    _rtp.receiver.setPayloadType(uint8_t(codec.payloadType), codec.type);
    _rtp.receiver.setPayloadType(support::RedPayloadType, qivmme::VideoCodecType::Red);
    _rtp.receiver.setPayloadType(support::FecPayloadType, qivmme::VideoCodecType::Ulpfec);
    viewer.streams.video(_sender)->viewer = [this](rtc::ByteSpan packet) {
        const int64_t nowMs = rtc::monotonicMs();
        if (const auto incoming = _rtp.session.receiver().receive({packet.begin(), packet.end()}, nowMs))
            _rtp.receiver.add(*incoming, nowMs);
    };
}

void Eye::look() {
    const int64_t nowMs = rtc::monotonicMs();
    while (_rtp.receiver.frames().take(nowMs))
        _frozen.endGap(double(nowMs));
    if (_keyFrameWish.take(_rtp.receiver.frames(), 2 * OneWayMs, nowMs))
        _viewer.streams.raise(vyx::VideoEvent::KeyFrameWanted, _sender);
}

double Eye::takeFrozenMs() {
    const auto nowMs = double(rtc::monotonicMs());
    _frozen.endGap(nowMs);
    return std::exchange(_frozen, bench::FrozenTime(nowMs)).sumMs();
}
