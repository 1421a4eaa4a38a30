#pragma once

#include "rtc/media/sound/SoundFile.h"

namespace qivmme::audio {

/// A row of AAC frames, each with an ADTS header. The bit rate is one that the encoder keeps.
std::unique_ptr<SoundWriter> writeAdtsFile(OutputFile file, int bitRate);

} // namespace qivmme::audio
