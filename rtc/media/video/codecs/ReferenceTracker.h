#pragma once

#include "rtc/media/api/VideoTypes.h"
#include "rtc/media/rtp/extension/ExtensionValues.h"

namespace qivmme {

/// A frame with all its packets.
struct ReceivedFrame {
    /// As the decoder takes it.
    rtc::Bytes data;
    VideoCodecType codec = VideoCodecType::None;
    uint32_t timestamp = 0;
    uint8_t payloadType = 0;
    std::optional<rtp::Orientation> orientation{};
    uint16_t firstSequence = 0;
    uint16_t lastSequence = 0;
    /// The beginning of its first payload, where many codecs say what the frame depends on.
    rtc::Bytes payloadHead{};
};

/// Knows what the decoder has been given of one stream, and so which frames it can take: one whose reference it lacks
/// would stop it until the next key frame. It is asked about a waiting frame again and again.
class ReferenceTracker {
public:
    virtual ~ReferenceTracker() = default;

    /// All packets of a frame have come. It may still lack its reference.
    virtual void onWhole(const ReceivedFrame& /*frame*/) {}
    virtual bool canDecode(const ReceivedFrame& frame) const = 0;
    /// Whether it can be decoded, and the stream goes on from it, without the frames that wait before it.
    virtual bool canSkipTo(const ReceivedFrame& frame) const = 0;
    /// Whether the stream will go on by itself when the frame that this payload belongs to never gets whole.
    virtual bool canDoWithout(rtc::ByteSpan payload) const = 0;
    virtual void onDecoded(const ReceivedFrame& frame) = 0;
    /// Only a key frame can follow.
    virtual void breakChain() = 0;
};

} // namespace qivmme
