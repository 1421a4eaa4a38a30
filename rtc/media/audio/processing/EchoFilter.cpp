#include "rtc/media/audio/processing/EchoFilter.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace qivmme::audio {
namespace {

constexpr size_t Size = PlayedSpectra::Size;
/// A frame's share of a transform.
constexpr float Share = float(FrameSamples) / Size;

/// Of the path's first partition before anything is known, for each of the echo's coupling, and how much less each
/// partition has than the one before.
constexpr float FirstVariance = 2;
constexpr float VarianceDecay = 0.55f;
constexpr float LeastCoupling = 0.05f;
/// The path may change by this share of its power with each frame.
constexpr float Change = 2e-4f;

/// So many partitions at the path's end show how it fades, from each to the next by one of these shares of its power.
constexpr size_t FadingPartitions = 4;
constexpr float FastestFade = 0.3f;
constexpr float SlowestFade = 0.85f;
/// The path's power is evened out from one bin to the next.
constexpr float FromLastBin = 0.7f;

constexpr float NearMemory = 0.8f;
constexpr float FaintestNear = FrameSamples;
/// A block's edges spread each bin's sound over all the others, where there is nothing to learn from it.
constexpr float Spread = 0.3f;

/// 200 Hz to 2 kHz.
constexpr size_t FirstVoiceBin = 6;
constexpr size_t EndVoiceBin = 64;

float power(float real, float imaginary) {
    return real * real + imaginary * imaginary;
}

} // namespace

void EchoFilter::reset(float coupling) {
    _played = {};
    _path = {};
    _nearPower = {};
    _late = {};
    _missedEcho = {};
    float variance = FirstVariance * std::clamp(coupling, LeastCoupling, MostCoupling);
    for (auto& partition : _variance) {
        partition.fill(variance);
        variance *= VarianceDecay;
    }
}

void EchoFilter::expectChange(float share) {
    for (size_t partition = 0; partition < Partitions; ++partition)
        for (size_t bin = 0; bin < Bins; ++bin)
            _variance[partition][bin] += share * power(_path[partition].real[bin], _path[partition].imaginary[bin]);
}

void EchoFilter::scale(float factor) {
    for (size_t partition = 0; partition < Partitions; ++partition)
        for (size_t bin = 0; bin < Bins; ++bin) {
            _path[partition].real[bin] *= factor;
            _path[partition].imaginary[bin] *= factor;
            _variance[partition][bin] *= factor * factor;
        }
}

void EchoFilter::followLateEcho() {
    constexpr size_t FirstPartition = Partitions - FadingPartitions;
    const auto powerFrom = [this](size_t first) {
        float sum = 1e-9f;
        for (size_t partition = first; partition < first + FadingPartitions; ++partition)
            for (size_t bin = FirstVoiceBin; bin < EndVoiceBin; ++bin)
                sum += power(_path[partition].real[bin], _path[partition].imaginary[bin]);
        return sum;
    };
    const float fade = std::clamp(
        std::pow(powerFrom(FirstPartition) / powerFrom(FirstPartition - FadingPartitions), 1.f / FadingPartitions),
        FastestFade, SlowestFade);
    const float fadeInFrame = std::pow(fade, 1.f / PlayedSpectra::PartitionFrames);
    // From the mean of the last partitions to the one that would come next.
    const float toNext = std::pow(fade, (FadingPartitions + 1) / 2.f) / FadingPartitions;
    const Parts& played = _played.at(Partitions - 1);
    float path = 0;
    for (size_t bin = 0; bin < Bins; ++bin) {
        float sum = 0;
        for (size_t partition = FirstPartition; partition < Partitions; ++partition)
            sum += power(_path[partition].real[bin], _path[partition].imaginary[bin]);
        path = std::lerp(sum, path, FromLastBin);
        const float source = power(played.real[bin], played.imaginary[bin]) / (PlayedSpectra::PartitionFrames * Size);
        _late[bin] = fadeInFrame * (_late[bin] + toNext * path * source);
    }
}

EchoFilter::Block EchoFilter::echoOf(const PlayedSpectra& played) const {
    Parts echo;
    for (size_t partition = 0; partition < Partitions; ++partition) {
        const Parts& sound = played.at(partition);
        const Parts& path = _path[partition];
        for (size_t bin = 0; bin < Bins; ++bin) {
            echo.real[bin] += path.real[bin] * sound.real[bin] - path.imaginary[bin] * sound.imaginary[bin];
            echo.imaginary[bin] += path.real[bin] * sound.imaginary[bin] + path.imaginary[bin] * sound.real[bin];
        }
    }
    std::array<float, Size> samples;
    PlayedSpectra::fft().inverse(echo.real, echo.imaginary, samples);
    Block block;
    std::transform(samples.end() - FrameSamples, samples.end(), block.begin(),
                   [](float sample) { return sample / Size; });
    return block;
}

EchoFilter::Block EchoFilter::predict(const Block& reference) {
    _played.add(reference);
    followLateEcho();
    _uncertainty = {};
    for (size_t partition = 0; partition < Partitions; ++partition) {
        const Parts& played = _played.at(partition);
        for (size_t bin = 0; bin < Bins; ++bin)
            _uncertainty[bin] += power(played.real[bin], played.imaginary[bin]) * _variance[partition][bin] / Size;
    }
    Block echo = echoOf(_played);
    for (float& sample : echo)
        sample = _lastEcho = sample + PlayedSpectra::Emphasis * _lastEcho;
    return echo;
}

EchoFilter::Parts EchoFilter::compare(const Block& left) {
    std::array<float, Size> padded{};
    std::ranges::transform(left, padded.end() - FrameSamples,
                           [this](float sample) { return PlayedSpectra::emphasise(sample, _lastLeft); });
    Parts error;
    PlayedSpectra::fft().forward(padded, error.real, error.imaginary);
    _missedEcho.look(_played, error);
    return error;
}

void EchoFilter::learn(const Block& left) {
    const Parts error = compare(left);

    std::array<float, Bins> errorPower;
    std::ranges::transform(error.real, error.imaginary, errorPower.begin(), power);
    const float spread = Spread * std::accumulate(errorPower.begin(), errorPower.end(), 0.f) / Bins;
    std::array<float, Bins> gain;
    for (size_t bin = 0; bin < Bins; ++bin) {
        _nearPower[bin] = std::lerp(errorPower[bin], _nearPower[bin], NearMemory);
        const float near = std::max(_nearPower[bin], errorPower[bin]) + spread + FaintestNear;
        gain[bin] = 1 / (_uncertainty[bin] * Size + near / Share);
    }
    for (size_t partition = 0; partition < Partitions; ++partition)
        correct(partition, error, gain);
}

void EchoFilter::correct(size_t partition, const Parts& error, const std::array<float, Bins>& gain) {
    const Parts& played = _played.at(partition);
    Parts& path = _path[partition];
    std::array<float, Bins>& variance = _variance[partition];
    Parts change;
    for (size_t bin = 0; bin < Bins; ++bin) {
        const float real = played.real[bin];
        const float imaginary = played.imaginary[bin];
        const float step = variance[bin] * gain[bin];
        change.real[bin] = step * (real * error.real[bin] + imaginary * error.imaginary[bin]);
        change.imaginary[bin] = step * (real * error.imaginary[bin] - imaginary * error.real[bin]);
        variance[bin] = (1 - Share * step * power(real, imaginary)) * variance[bin] +
                        Change * power(path.real[bin], path.imaginary[bin]);
    }
    // A partition is no longer than its frames; what goes beyond comes from the transform's wrapping round.
    std::array<float, Size> samples;
    PlayedSpectra::fft().inverse(change.real, change.imaginary, samples);
    std::fill(samples.begin() + PlayedSpectra::PartitionFrames * FrameSamples, samples.end(), 0);
    PlayedSpectra::fft().forward(samples, change.real, change.imaginary);
    for (size_t bin = 0; bin < Bins; ++bin) {
        path.real[bin] += change.real[bin] / Size;
        path.imaginary[bin] += change.imaginary[bin] / Size;
    }
}

float EchoFilter::coupling() const {
    float sum = 0;
    for (size_t partition = 0; partition < Partitions; ++partition)
        for (size_t bin = FirstVoiceBin; bin < EndVoiceBin; ++bin)
            sum += power(_path[partition].real[bin], _path[partition].imaginary[bin]) + _variance[partition][bin];
    return sum / float(EndVoiceBin - FirstVoiceBin);
}

} // namespace qivmme::audio
