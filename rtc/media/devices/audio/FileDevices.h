#pragma once

#include "rtc/media/devices/audio/SoundDevice.h"

#include <memory>
#include <string>

namespace qivmme::audio {

// Each gives null when it can't use the file.

/// Plays a WAV file in a loop.
std::unique_ptr<SoundDevice> openFileMicrophone(const std::string& path);
/// Writes a WAV file, which can be read while it grows.
std::unique_ptr<SoundDevice> openFileSpeaker(const std::string& path);

} // namespace qivmme::audio
