#pragma once

#include "rtc/media/sound/SampleCoding.h"
#include "rtc/media/sound/SoundFile.h"

namespace qivmme::audio {

/// Reads linear samples of 8 to 32 bits, floating-point ones and G.711, with up to eight channels. Null for any other
/// file, and for a null `file`.
std::unique_ptr<SoundReader> readWav(InputFile file);

/// `coding` is any but the big-endian one. Null for a null `file`.
std::unique_ptr<SoundWriter> writeWav(OutputFile file, SampleCoding coding = SampleCoding::Linear16LittleEndian,
                                      int sampleRate = SampleRate);

} // namespace qivmme::audio
