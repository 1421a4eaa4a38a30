#pragma once

#include "rtc/media/audio/processing/MissedEcho.h"

namespace qivmme::audio {

/// Learns the path from the speaker to the microphone, up to 320 ms of it, and predicts the echo. It is a partitioned
/// Kalman filter in the frequency domain: it knows how uncertain each part of the path is, so it learns within a few
/// syllables, and hardly moves while the near end talks.
class EchoFilter {
public:
    /// The bins of its spectra up to half the sampling rate.
    static constexpr size_t Bins = PlayedSpectra::Bins;
    /// How much of the reference a prediction comes from, in frames.
    static constexpr int ReachFrames = 34;
    using Block = PlayedSpectra::Block;

    EchoFilter() { reset(); }

    /// Forgets the path. `coupling` is how loud the echo may be, as its power for each of what is played: the less that
    /// is, the sooner a near end is told from an echo that is still being learnt.
    void reset(float coupling = MostCoupling);
    /// Takes it that the path has changed by this share of its power.
    void expectChange(float share);
    /// For an echo that has become so much louder.
    void scale(float factor);
    /// The echo of the reference's next frame.
    Block predict(const Block& reference);
    /// The newest frame of the echo that another sound would have, pre-emphasised.
    Block echoOf(const PlayedSpectra& played) const;
    /// `left` is what the microphone heard besides that echo.
    void learn(const Block& left);
    /// Keeps the path as it is, and looks only for what it misses.
    void lookForMissedEcho(const Block& left) { compare(left); }

    /// Whether the echo has another path than the one that was learnt.
    const MissedEcho& missedEcho() const { return _missedEcho; }
    /// The power spectrum of the prediction's likely error, for each sample, of sound that was pre-emphasised.
    const std::array<float, Bins>& uncertainty() const { return _uncertainty; }
    /// The power spectrum, for each sample, of the echo that comes later than the path is long, as in a room that
    /// rings. It can't be predicted, but follows from how the path fades out.
    const std::array<float, Bins>& late() const { return _late; }
    /// The echo's power for each of what is played, as loud as it may be for all that the filter knows.
    float coupling() const;

private:
    static constexpr float MostCoupling = 4;
    static constexpr size_t Partitions = PlayedSpectra::Partitions;
    using Parts = PlayedSpectra::Parts;

    void followLateEcho();
    /// The spectrum of what is left.
    Parts compare(const Block& left);
    void correct(size_t partition, const Parts& error, const std::array<float, Bins>& gain);

    PlayedSpectra _played;
    float _lastLeft = 0;
    float _lastEcho = 0;
    std::array<Parts, Partitions> _path{};
    /// The variance of each part of the path.
    std::array<std::array<float, Bins>, Partitions> _variance{};
    std::array<float, Bins> _uncertainty{};
    std::array<float, Bins> _late{};
    std::array<float, Bins> _nearPower{};
    MissedEcho _missedEcho;
};

} // namespace qivmme::audio
