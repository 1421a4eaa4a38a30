#pragma once

#include "rtc/media/audio/channel/PayloadTypes.h"
#include "rtc/media/audio/jitter/JitterBuffer.h"
#include "rtc/media/audio/processing/SpeechEnhancer.h"
#include "rtc/media/rtp/Red.h"
#include "rtc/media/rtp/RtpPacket.h"
#include "rtc/src/toolbox/Sequence.h"

namespace qivmme::audio {

/// Turns a channel's received RTP packets into frames. It follows one sender at a time.
class ReceiveStream {
public:
    PayloadTypes& payloadTypes() { return _types; }
    JitterBuffer& buffer() { return _buffer; }
    const JitterBuffer& buffer() const { return _buffer; }
    EnhancerSettings& enhancement() { return _enhancement; }

    /// While it doesn't play, packets are checked and dropped.
    void setPlaying(bool playing);
    bool playing() const { return _playing; }

    /// False for a packet of an unknown type, or with a malformed payload.
    bool add(const rtp::RtpPacket& packet);
    Frame nextFrame();

    /// Of the speech last received.
    const std::optional<AudioCodec>& codec() const { return _codec; }
    int clockRate() const { return _clockRate; }
    /// Of the sound that comes out next.
    std::optional<uint32_t> playingTimestamp() const;

private:
    struct Arrival {
        int64_t timestamp = 0;
        bool newest = false;
        /// How many packets just before it have not come.
        int missing = 0;
    };

    void restart();
    Arrival track(const rtp::RtpPacket& packet);
    int64_t inSamples(int64_t clockUnits) const { return clockUnits * SampleRate / _clockRate; }
    void insertSound(const PayloadTypes::Entry& type, std::span<const rtp::RedBlock> blocks, const Arrival& arrival);
    void insertTelephoneEvent(const PayloadTypes::Entry& type, rtc::ByteSpan payload, const Arrival& arrival);

    PayloadTypes _types;
    JitterBuffer _buffer;
    EnhancerSettings _enhancement;
    SpeechEnhancer _enhancer;
    bool _playing = false;

    std::optional<AudioCodec> _codec;
    /// The speech codec's, which comfort noise and telephone events share.
    int _clockRate = 8000;
    std::optional<uint32_t> _ssrc;
    std::optional<uint16_t> _newestSequence;
    rtc::Unwrapper<uint32_t> _timestamps;
    /// In samples: up to where telephone events have been passed on.
    std::optional<int64_t> _eventEnd;
};

} // namespace qivmme::audio
