#pragma once

#include "rtc/media/audio/processing/MicrophoneProcessor.h"
#include "tests/support/sound/Sound.h"

namespace support {

/// A speaker and a microphone in a room that rings for 150 ms.
struct EchoRoom {
    int delayMs = 100;
    /// How much faster the speaker's clock runs, in parts per million.
    double driftPpm = 0;

    /// What the microphone hears: an echo about 6 dB below what is played, and a faint noise.
    Sound echoOf(SoundSpan played) const;
};

/// What is left of the microphone's sound after the engine's echo cancellation. It is 10 ms late once there is an echo.
Sound cancelEcho(qivmme::audio::MicrophoneProcessor& processor, SoundSpan played, SoundSpan microphone);

SoundSpan between(SoundSpan sound, double fromSeconds, double toSeconds);

} // namespace support
