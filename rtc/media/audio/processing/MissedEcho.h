#pragma once

#include "rtc/media/audio/processing/PlayedSpectra.h"

namespace qivmme::audio {

/// Tells an echo that the known path doesn't explain, as after the phone has been moved, from a near end: what is left
/// of the microphone's sound then goes with what was played.
class MissedEcho {
public:
    /// `left` is the spectrum of the newest frame without the predicted echo.
    void look(const PlayedSpectra& played, const PlayedSpectra::Parts& left);
    /// As a near end that has just begun may seem to be one, too.
    bool isLikely() const { return _likelyFrames > 0; }
    bool isCertain() const;
    /// For so long that an echo which has only jumped would have been found by now.
    bool isLasting() const;

private:
    /// The first 160 ms of the path hold most of an echo.
    static constexpr size_t Partitions = 8;

    struct Common {
        PlayedSpectra::Parts product;
        std::array<float, PlayedSpectra::Bins> played{};
    };

    // Sums that fade.
    std::array<Common, Partitions> _common{};
    float _left = 1;
    float _heardFrames = 0;
    int _likelyFrames = 0;
    int _certainFrames = 0;
};

} // namespace qivmme::audio
