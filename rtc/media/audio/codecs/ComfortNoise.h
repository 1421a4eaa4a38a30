#pragma once

#include "rtc/media/audio/codecs/Codec.h"

#include <memory>

namespace qivmme::audio {

// Comfort noise (RFC 3389). We send its level only, and take no notice of a spectrum that a peer sends.

inline rtc::Bytes describeNoise(SampleSpan background) {
    return {levelOf(background)};
}

std::unique_ptr<Decoder> makeComfortNoiseDecoder();

} // namespace qivmme::audio
