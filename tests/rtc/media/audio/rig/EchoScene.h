#pragma once

#include "tests/rtc/media/audio/rig/EchoRoom.h"

namespace support {

/// A talk between the far end, whom the room hears from its speaker, and the near end: turns with pauses between them,
/// and both at once. Meanwhile the echo's delay jumps, in pauses and in the middle of words, and in the end the speaker
/// is lost for a while.
class EchoScene {
public:
    /// The worst that the far end hears of itself, over any 100 ms, in dB relative to full scale; and the most that
    /// one of the near end's turns loses against the same in a room without an echo, in dB.
    struct Figures {
        double firstWordsDb = -120;
        double settledDb = -120; ///< from the 5th second of far speech on
        double afterPauseDb = -120;
        double afterJumpDb = -120;
        double afterRestartDb = -120;
        double nearLossDb = 0;
        double bothTalkLossDb = 0;

        void include(const Figures& other);
    };

    /// Its own jumps take the place of those of `room`.
    EchoScene(SoundSpan farVoice, SoundSpan nearVoice, EchoRoom room);

    /// What the far end gets of the microphone.
    Sound sentThrough(qivmme::audio::MicrophoneProcessor& processor) const;
    /// The near end alone.
    const Sound& near() const { return _near; }

    /// Both are what the far end gets: with the echo, and of the near end alone.
    static Figures judge(SoundSpan left, SoundSpan nearAlone);

private:
    Sound _played;
    Sound _near;
    Sound _heard;
};

} // namespace support
