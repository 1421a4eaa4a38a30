#pragma once

#include "rtc/media/api/VoiceTypes.h"
#include "rtc/media/sound/SoundFile.h"

namespace qivmme::audio {

/// Null for a file that isn't of this format, and for a null `file`.
std::unique_ptr<SoundReader> readSound(InputFile file, SoundFileFormat format);

/// Whether there is a layout for this codec; see VoEFile.
bool canRecordWith(const std::optional<AudioCodec>& codec);
/// The codec is one that can be recorded with. Null for a null `file`.
std::unique_ptr<SoundWriter> writeSound(OutputFile file, const std::optional<AudioCodec>& codec);

/// False when a file can't be read or written, or both are the same.
bool convertSoundFile(const std::string& from, SoundFileFormat format, const std::string& to,
                      const std::optional<AudioCodec>& codec);

} // namespace qivmme::audio
