#pragma once

#include "rtc/media/sound/SoundFile.h"

namespace qivmme::audio {

/// The storage format of RFC 3952. Null for another file, and without the film plugin, which has the decoder.
std::unique_ptr<SoundReader> readIlbcFile(InputFile file);

} // namespace qivmme::audio
