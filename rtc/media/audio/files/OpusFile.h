#pragma once

#include "rtc/media/sound/SoundFile.h"

namespace qivmme::audio {

// Opus in Ogg (RFC 7845), of one or two channels.

/// Null for another file.
std::unique_ptr<SoundReader> readOpusFile(InputFile file);
std::unique_ptr<SoundWriter> writeOpusFile(OutputFile file, int bitRate);

} // namespace qivmme::audio
