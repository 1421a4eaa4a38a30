#pragma once

#include "rtc/media/api/VoiceObservers.h"
#include "rtc/media/audio/mixing/Tap.h"
#include "rtc/media/sound/SoundFile.h"

namespace qivmme::audio {

// A recording is a tap that writes what it hears, until it is destroyed or a write fails.

std::unique_ptr<Tap> recordTo(std::unique_ptr<SoundWriter> file);
std::unique_ptr<Tap> recordTo(RecordingSink& sink);

} // namespace qivmme::audio
