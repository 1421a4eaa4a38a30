#pragma once

#include "rtc/media/audio/processing/EchoFilter.h"

namespace qivmme::audio {

/// Learns how a speaker that is driven too hard flattens the peaks of what it plays, as a small loudspeaker does at
/// full volume. The distortion that this makes can't be learnt as a part of the echo's path, and sounds like a near
/// talker.
class SpeakerCurve {
public:
    /// The sound as it leaves the speaker. One that doesn't distort changes nothing.
    EchoFilter::Block bend(const Frame& played) const;

    /// Must have every frame that was played, with what the microphone heard at that time and the path between them.
    void add(const Frame& played, const Frame& heard, const EchoFilter& filter);
    /// The newest frame's echo of all that the speaker takes off the peaks.
    const EchoFilter::Block& distortion() const { return _distortion; }
    /// From the newest frame, which must hold the echo that the filter knows.
    void learn();

private:
    /// From -30 dBFS up.
    static constexpr size_t Levels = 10;
    static constexpr float LowestLevel = 1000;
    /// What was played, and for each level what lies beyond it.
    static constexpr size_t Parts = 1 + Levels;

    static float beyond(float sample, size_t level);
    void fit();

    std::vector<PlayedSpectra> _played{Parts};
    /// The newest frame, pre-emphasised: what was heard, and each part's echo.
    EchoFilter::Block _sound{};
    std::array<EchoFilter::Block, Parts> _echoes{};
    float _lastHeard = 0;
    EchoFilter::Block _distortion{};

    // Sums that fade: of the product of each two parts' echoes, of each one's with what was heard, and of that squared.
    std::array<std::array<float, Parts>, Parts> _common{};
    std::array<float, Parts> _inHeard{};
    float _heard = 0;
    /// How much of each part's echo comes closest to what was heard.
    std::array<float, Parts> _weights{1};

    /// By how much the curve's slope falls at each level.
    std::array<float, Levels> _bends{};
};

} // namespace qivmme::audio
