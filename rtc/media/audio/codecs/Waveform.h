#pragma once

#include "rtc/media/audio/codecs/Codec.h"
#include "rtc/media/sound/SampleCoding.h"

#include <memory>

namespace qivmme::audio {

// The codecs that follow the waveform and have no frames: G.711, L16 and G.722. Their decoders conceal a loss by
// repeating the last pitch period.

std::unique_ptr<Encoder> makeSampleEncoder(SampleCoding coding, int sampleRate);
std::unique_ptr<Decoder> makeSampleDecoder(SampleCoding coding, int sampleRate);

std::unique_ptr<Encoder> makeG722Encoder();
std::unique_ptr<Decoder> makeG722Decoder();

} // namespace qivmme::audio
