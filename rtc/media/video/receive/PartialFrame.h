#pragma once

#include "rtc/media/rtp/extension/ExtensionValues.h"
#include "rtc/media/video/h264/LayerHeader.h"

#include <map>

namespace qivmme {

/// The video in one RTP packet, out of its RED wrapping.
struct VideoPacket {
    uint32_t ssrc = 0;
    uint16_t sequence = 0;
    uint32_t timestamp = 0;
    bool marker = false;
    uint8_t payloadType = 0;
    std::optional<rtp::Orientation> orientation{};
    /// None in plain H.264.
    std::optional<h264::LayerHeader> layer{};
    rtc::Bytes payload{};
};

/// A frame with all its packets.
struct ReceivedFrame {
    /// NAL units with start codes.
    rtc::Bytes data;
    uint32_t timestamp = 0;
    uint8_t payloadType = 0;
    std::optional<rtp::Orientation> orientation{};
    std::optional<h264::LayerHeader> layer{};
    uint16_t firstSequence = 0;
    uint16_t lastSequence = 0;
};

/// The packets of one frame, in whatever order they come.
class PartialFrame {
public:
    /// False for a packet that it has already.
    bool add(VideoPacket packet);
    size_t packetCount() const { return _packets.size(); }
    /// As any of its packets has it.
    const std::optional<h264::LayerHeader>& layer() const { return _packets.begin()->second.layer; }
    /// None while packets are missing, and when one is malformed.
    std::optional<ReceivedFrame> assemble() const;

private:
    /// By their distance from the one that came first.
    std::map<int, VideoPacket> _packets;
    uint16_t _origin = 0;
};

} // namespace qivmme
