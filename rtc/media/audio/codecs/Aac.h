#pragma once

#include "rtc/media/audio/codecs/Codec.h"

#include <memory>

namespace qivmme::audio {

constexpr int AacSampleRate = 32000;
constexpr int AacFrameSize = 1024;

/// Gives one AAC-LC frame with its ADTS header for each 32 ms. Null for a rate that it can't keep.
std::unique_ptr<Encoder> makeAacEncoder(int bitRate);

} // namespace qivmme::audio
