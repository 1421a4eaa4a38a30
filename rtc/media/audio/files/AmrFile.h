#pragma once

#include "rtc/media/audio/codecs/AmrPayload.h"
#include "rtc/media/sound/SoundFile.h"

namespace qivmme::audio {

// The storage format of RFC 4867, of one channel.

/// Null for another file.
std::unique_ptr<SoundReader> readAmrFile(InputFile file);
std::unique_ptr<SoundWriter> writeAmrFile(OutputFile file, AmrBand band, int bitRate);

} // namespace qivmme::audio
