#pragma once

#include "rtc/media/audio/codecs/Codec.h"

#include <memory>

namespace qivmme::audio {

/// How far an Opus decoder's sound is behind the encoder's, in units of 48 kHz.
constexpr int OpusLookahead = 312;

// Opus as RFC 7587 carries it.
std::unique_ptr<Encoder> makeOpusEncoder();
std::unique_ptr<Decoder> makeOpusDecoder();

} // namespace qivmme::audio
