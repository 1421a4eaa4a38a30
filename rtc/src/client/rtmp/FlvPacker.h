#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <functional>

namespace vyx {

struct PushMetadata {
    int width = 0;
    int height = 0;
    int videoKbps = 0;
    float frameRate = 0;
    int audioSampleRate = 32000;
    int audioSampleSize = 16;
    int audioChannels = 1;
    int audioKbps = 32;
};

/// The body of one RTMP message, which is that of an FLV tag.
struct FlvMessage {
    enum class Kind { Metadata, Video, AudioHeader, Audio };

    Kind kind = Kind::Metadata;
    uint32_t timestampMs = 0;
    rtc::Bytes body;
};

/// Wraps H.264 NAL units and AAC frames into FLV messages. It has no lock.
class FlvPacker {
public:
    using Sink = std::function<void(FlvMessage)>;

    explicit FlvPacker(Sink sink) : _sink(std::move(sink)) {}

    void addMetadata(const PushMetadata& metadata);
    /// One unit without its start code. A frame's units leave as one message. Parameter sets are kept for the sequence
    /// header that precedes the next key frame; one of more than 50 bytes is refused.
    bool addH264(rtc::ByteSpan unit, uint32_t timestampMs, bool endOfFrame);
    /// One frame with its ADTS header. The first must be at 32 kHz.
    bool addAac(rtc::ByteSpan frame, uint32_t timestampMs);

private:
    void addAvcSequenceHeader(uint32_t timestampMs);

    const Sink _sink;
    rtc::Bytes _sps;
    rtc::Bytes _pps;
    rtc::Bytes _frame;
    bool _hasAacHeader = false;
};

} // namespace vyx
