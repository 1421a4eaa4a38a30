#pragma once

#include "tests/rtc/media/audio/rig/EchoRoom.h"

namespace support {

/// A talk of which every turn can be judged by itself: what the far end hears of its own voice, also between two words
/// of the near talker's, and what it misses of his.
class EchoTalk {
public:
    enum class Who { Far, Near, Both };

    struct Turn {
        double from;
        double to;
        Who who;
        /// The near talker's loudness, against the echo's of that turn.
        double nearDb = 0;
    };

    /// What the far end gets, beside the same of the near end alone in a room without an echo.
    struct Sent {
        Sound sound;
        Sound nearAlone;

        /// The loudest 100 ms in which the near talker is silent, in dB relative to full scale.
        double echoDb(double from, double to) const;
        /// By how much the near talker is quieter.
        double nearLossDb(double from, double to) const;
        /// The share of his pieces of 20 ms that are at least 10 dB quieter, in percent.
        double nearLostPercent(double from, double to) const;
    };

    /// The voices are used as they come. The near talker pauses between his phrases while both speak.
    EchoTalk(SoundSpan farVoice, SoundSpan nearVoice, const EchoRoom& room, std::span<const Turn> turns);

    /// Each of the processors must be new, and set in the same way.
    Sent sentThrough(qivmme::audio::MicrophoneProcessor& processor,
                     qivmme::audio::MicrophoneProcessor& processorWithoutEcho) const;

private:
    Sound _played;
    Sound _near;
    Sound _heard;
};

} // namespace support
