#pragma once

#include "rtc/media/audio/codecs/AmrPayload.h"
#include "rtc/media/audio/codecs/Codec.h"

#include <memory>

namespace qivmme::audio {

constexpr int AmrFrameSamples = 20 * SamplesPerMs;

/// It takes the highest mode that the bit rate allows.
std::unique_ptr<Encoder> makeAmrEncoder(AmrBand band);
std::unique_ptr<Decoder> makeAmrDecoder(AmrBand band, AmrFormat format);

} // namespace qivmme::audio
