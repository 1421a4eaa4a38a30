#include "rtc/media/video/receive/FrameReceiver.h"

#include "rtc/media/rtp/Red.h"
#include "rtc/media/video/codecs/Codecs.h"

namespace qivmme {
namespace {

/// A layer that has been silent for so long was switched off by the forwarder, and has lost nothing.
constexpr int64_t LayerPauseMs = 1200;

} // namespace

void FrameReceiver::setPayloadType(uint8_t payloadType, VideoCodecType codec) {
    std::erase_if(_codecs, [&](const auto& entry) { return entry.second == codec; });
    _codecs[payloadType] = codec;
}

VideoCodecType FrameReceiver::codecOf(uint8_t payloadType) const {
    const auto found = _codecs.find(payloadType);
    return found == _codecs.end() ? VideoCodecType::None : found->second;
}

void FrameReceiver::add(const rtp::IncomingPacket& incoming, int64_t nowMs) {
    const rtp::RtpPacket& packet = incoming.packet;
    if (codecOf(packet.payloadType()) != VideoCodecType::Red)
        addMedia(packet, incoming.extensions, nowMs);
    else if (const auto blocks = rtp::parseRed(packet.payload()))
        addRedBlock(packet.withPayload(blocks->back().payloadType, blocks->back().data), incoming.extensions, nowMs);
}

void FrameReceiver::addRedBlock(const rtp::RtpPacket& packet, const rtp::ExtensionValues& extensions, int64_t nowMs) {
    addMedia(packet, extensions, nowMs);
    const bool isFec = codecOf(packet.payloadType()) == VideoCodecType::Ulpfec;
    for (const rtp::RtpPacket& rebuilt : isFec ? _fec.addFec(packet.ssrc(), packet.payload()) : _fec.addMedia(packet)) {
        _receiver.addRepaired(rebuilt);
        addMedia(rebuilt, rebuilt.extensions(_receiver.extensions()), nowMs);
    }
}

void FrameReceiver::addMedia(const rtp::RtpPacket& packet, const rtp::ExtensionValues& extensions, int64_t nowMs) {
    const VideoCodecType codec = codecOf(packet.payloadType());
    const Coding* const coding = codingOf(codec);
    if (!coding)
        return;
    _receiver.setPauseLength(coding->isLayered() ? std::optional(LayerPauseMs) : std::nullopt);
    const rtc::ByteSpan payload = packet.payload();
    if (!payload.empty())
        _frames.add({packet.ssrc(),
                     packet.sequence(),
                     packet.timestamp(),
                     packet.marker(),
                     packet.payloadType(),
                     codec,
                     extensions.orientation,
                     {payload.begin(), payload.end()}},
                    nowMs);
}

} // namespace qivmme
