#pragma once

#include "rtc/media/audio/codecs/Codec.h"

#include <memory>

namespace qivmme::audio {

enum class CodecKind { Opus, Aac, Amr, AmrWb, Pcmu, Pcma, G722, L16, TelephoneEvent, Red, ComfortNoise };

/// The codecs that the engine lists, with their default payload types.
const std::vector<AudioCodec>& listedCodecs();

/// None for an unknown name, and for a sample rate that the codec doesn't have.
std::optional<CodecKind> kindOf(const AudioCodec& codec);
/// For a codec that has a kind.
int rtpClockRate(const AudioCodec& codec);
/// The length of its packets at the engine's rate.
int packetSamples(const AudioCodec& codec);

/// Null for what is no speech codec, or has a packet length or a number of channels that we can't send.
std::unique_ptr<Encoder> makeEncoder(const AudioCodec& codec);
/// Null for AAC, for RED and for telephone events.
std::unique_ptr<Decoder> makeDecoder(const AudioCodec& codec, AmrFormat amrFormat);

} // namespace qivmme::audio
