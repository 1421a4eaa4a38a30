#pragma once

#include "rtc/media/api/VoiceTypes.h"
#include "rtc/media/sound/Samples.h"
#include "rtc/src/toolbox/Bytes.h"

namespace qivmme::audio {

/// What may change between one packet and the next. A codec uses those that mean something to it.
struct EncoderSettings {
    int bitRate = 0;
    /// Leave pauses in speech out.
    bool discontinuous = false;
    /// Protect each packet within the next one, for so much loss; 0 is off.
    int protectForLossPercent = 0;
    bool opusHybrid = false;
    AmrFormat amrFormat = AmrFormat::OctetAligned;
    AmrFormat amrWbFormat = AmrFormat::OctetAligned;

    bool operator==(const EncoderSettings&) const = default;
};

/// Turns sound at the engine's rate into RTP payloads.
class Encoder {
public:
    virtual ~Encoder() = default;
    /// Takes one packet's sound. Gives nothing for a pause that need not be sent.
    virtual rtc::Bytes encode(SampleSpan sound, const EncoderSettings& settings) = 0;
    /// Whether it sees to `discontinuous` itself.
    virtual bool detectsPauses() const { return false; }
};

/// Turns RTP payloads into sound at the engine's rate, which it appends to `to`.
class Decoder {
public:
    /// No packet holds more sound.
    static constexpr int MaxPacketSamples = 240 * SamplesPerMs;

    virtual ~Decoder() = default;
    /// How many samples the payload decodes to; 0 for one that is malformed. Only others are given to `decode`.
    virtual int duration(rtc::ByteSpan payload) const = 0;
    virtual void decode(rtc::ByteSpan payload, Samples& to) = 0;
    /// Goes on from the last sound without a packet, for 10 or 20 ms.
    virtual void conceal(Samples& to) = 0;

    /// How many samples from just before it the payload holds a rough copy of.
    virtual int recoverable(rtc::ByteSpan /*payload*/) const { return 0; }
    /// Decodes that copy.
    virtual void recover(rtc::ByteSpan /*payload*/, Samples& /*to*/) {}
    /// Whether the sender is in a pause, so that packets stay away on purpose.
    virtual bool inPause() const { return false; }
};

} // namespace qivmme::audio
