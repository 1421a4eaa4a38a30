#pragma once

#include "rtc/media/video/codecs/Coding.h"

#include <map>

namespace qivmme {

/// The video in one RTP packet, out of its RED wrapping.
struct VideoPacket {
    uint32_t ssrc = 0;
    uint16_t sequence = 0;
    uint32_t timestamp = 0;
    bool marker = false;
    uint8_t payloadType = 0;
    VideoCodecType codec = VideoCodecType::None;
    std::optional<rtp::Orientation> orientation{};
    rtc::Bytes payload{};
};

/// The packets of one frame, in whatever order they come.
class PartialFrame {
public:
    /// False for a packet that it has already.
    bool add(VideoPacket packet);
    size_t packetCount() const { return _packets.size(); }
    /// Of any of its packets.
    rtc::ByteSpan somePayload() const { return _packets.begin()->second.payload; }
    /// None while packets are missing, and when one is malformed.
    std::optional<ReceivedFrame> assemble(const Coding& coding) const;

private:
    /// By their distance from the one that came first.
    std::map<int, VideoPacket> _packets;
    uint16_t _origin = 0;
};

} // namespace qivmme
