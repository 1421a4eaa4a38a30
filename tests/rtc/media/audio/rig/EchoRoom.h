#pragma once

#include "rtc/media/audio/processing/MicrophoneProcessor.h"
#include "tests/support/sound/Sound.h"

namespace support {

/// A speaker and a microphone in a room.
struct EchoRoom {
    /// From `atSeconds` on the speaker's stream is silent for a while, and then goes on with another delay.
    struct Jump {
        double atSeconds;
        int silentMs;
        int delayMs;
    };

    /// From `atSeconds` on the speaker is so much louder than at first. `Unplugged` stands for headphones.
    struct Loudness {
        static constexpr double Unplugged = -120;

        double atSeconds;
        double db;
    };

    int delayMs = 100;
    /// How much faster the speaker's clock runs, in parts per million.
    double driftPpm = 0;
    /// The echo's loudness, against what is played.
    double echoDb = -6;
    /// How long the room rings; with 0 there is the direct sound only, as between a sound server's own devices.
    int ringsMs = 150;
    /// Where the phone lies. The room's reflections are others at each place.
    unsigned place = 0;
    std::vector<Jump> jumps{};
    std::vector<Loudness> loudness{};
    /// The speaker cuts off its peaks, which distorts the sound: by so much power, against the sound's.
    std::optional<double> distortionDb{};

    /// What the microphone hears: the echo and a faint noise.
    Sound echoOf(SoundSpan played) const;
};

/// What is left of the microphone's sound after the engine's processing, of which at least the echo cancellation is
/// switched on. It is 10 ms late.
Sound cancelEcho(qivmme::audio::MicrophoneProcessor& processor, SoundSpan played, SoundSpan microphone);

SoundSpan between(SoundSpan sound, double fromSeconds, double toSeconds);

} // namespace support
