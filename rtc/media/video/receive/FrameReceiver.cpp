#include "rtc/media/video/receive/FrameReceiver.h"

#include "rtc/media/rtp/Red.h"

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
    if (codec != VideoCodecType::H264 && codec != VideoCodecType::H264Svc)
        return;
    VideoPacket video{packet.ssrc(),   packet.sequence(),    packet.timestamp(),
                      packet.marker(), packet.payloadType(), extensions.orientation};
    _receiver.setPauseLength(codec == VideoCodecType::H264Svc ? std::optional(LayerPauseMs) : std::nullopt);
    rtc::ByteReader in(packet.payload());
    if (codec == VideoCodecType::H264Svc)
        video.layer = h264::LayerHeader::read(in);
    const rtc::ByteSpan payload = in.rest();
    video.payload.assign(payload.begin(), payload.end());
    if (!payload.empty())
        _frames.add(std::move(video), nowMs);
}

} // namespace qivmme
