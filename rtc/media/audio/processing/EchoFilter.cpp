#include "rtc/media/audio/processing/EchoFilter.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

constexpr size_t Size = 512;
/// A frame's share of a transform.
constexpr float Share = float(FrameSamples) / Size;

/// Of the path's first partition before anything is known, for each of the echo's coupling, and how much less each
/// partition has than the one before.
constexpr float FirstVariance = 2;
constexpr float VarianceDecay = 0.5f;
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

/// The library's product looks for infinities, which takes most of the time.
std::complex<float> product(std::complex<float> a, std::complex<float> b) {
    return {a.real() * b.real() - a.imag() * b.imag(), a.real() * b.imag() + a.imag() * b.real()};
}

std::complex<float> turned(std::complex<float> value) {
    return {-value.imag(), value.real()};
}

} // namespace

void EchoFilter::reset(float coupling) {
    _input.assign(Size, 0);
    _references.assign(Partitions * PartitionFrames, {});
    _path = {};
    _nearPower = {};
    _late = {};
    float variance = FirstVariance * std::clamp(coupling, LeastCoupling, MostCoupling);
    for (auto& partition : _variance) {
        partition.fill(variance);
        variance *= VarianceDecay;
    }
}

void EchoFilter::expectChange(float share) {
    for (size_t partition = 0; partition < Partitions; ++partition)
        for (size_t bin = 0; bin < Bins; ++bin)
            _variance[partition][bin] += share * std::norm(_path[partition][bin]);
}

void EchoFilter::scale(float factor) {
    for (size_t partition = 0; partition < Partitions; ++partition)
        for (size_t bin = 0; bin < Bins; ++bin) {
            _path[partition][bin] *= factor;
            _variance[partition][bin] *= factor * factor;
        }
}

void EchoFilter::addReference(const Frame& frame) {
    std::copy(_input.begin() + FrameSamples, _input.end(), _input.begin());
    std::ranges::transform(frame, _input.end() - FrameSamples,
                           [this](int16_t sample) { return emphasise(float(sample), _lastReference); });
    const Spectrum spectrum = _fft.forward(_input);
    _references.pop_back();
    std::copy_n(spectrum.begin(), Bins, _references.emplace_front().begin());
}

void EchoFilter::followLateEcho() {
    constexpr size_t FirstPartition = Partitions - FadingPartitions;
    const auto powerFrom = [this](size_t first) {
        float power = 1e-9f;
        for (size_t partition = first; partition < first + FadingPartitions; ++partition)
            for (size_t bin = FirstVoiceBin; bin < EndVoiceBin; ++bin)
                power += std::norm(_path[partition][bin]);
        return power;
    };
    const float fade = std::clamp(
        std::pow(powerFrom(FirstPartition) / powerFrom(FirstPartition - FadingPartitions), 1.f / FadingPartitions),
        FastestFade, SlowestFade);
    const float fadeInFrame = std::pow(fade, 1.f / PartitionFrames);
    // From the mean of the last partitions to the one that would come next.
    const float toNext = std::pow(fade, (FadingPartitions + 1) / 2.f) / FadingPartitions;
    const HalfSpectrum& played = reference(Partitions - 1);
    float path = 0;
    for (size_t bin = 0; bin < Bins; ++bin) {
        float power = 0;
        for (size_t partition = FirstPartition; partition < Partitions; ++partition)
            power += std::norm(_path[partition][bin]);
        path = std::lerp(power, path, FromLastBin);
        _late[bin] = fadeInFrame * (_late[bin] + toNext * path * std::norm(played[bin]) / (PartitionFrames * Size));
    }
}

EchoFilter::Block EchoFilter::predict(const Frame& reference) {
    addReference(reference);
    followLateEcho();
    Spectrum echo(Size);
    _uncertainty = {};
    for (size_t partition = 0; partition < Partitions; ++partition) {
        const HalfSpectrum& played = this->reference(partition);
        for (size_t bin = 0; bin < Bins; ++bin) {
            echo[bin] += product(_path[partition][bin], played[bin]);
            _uncertainty[bin] += std::norm(played[bin]) * _variance[partition][bin] / Size;
        }
    }
    // The upper half of the spectrum mirrors the lower, so the lower one counts twice, but for its two ends.
    echo[0] *= 0.5f;
    echo[Bins - 1] *= 0.5f;
    const std::vector<float> samples = _fft.inverse(std::move(echo));
    Block block;
    std::transform(samples.end() - FrameSamples, samples.end(), block.begin(),
                   [this](float sample) { return _lastEcho = 2 * sample / Size + Emphasis * _lastEcho; });
    return block;
}

void EchoFilter::learn(const Block& left) {
    std::vector<float> padded(Size);
    std::ranges::transform(left, padded.end() - FrameSamples,
                           [this](float sample) { return emphasise(sample, _lastLeft); });
    const Spectrum error = _fft.forward(padded);

    float spread = 0;
    for (size_t bin = 0; bin < Bins; ++bin)
        spread += Spread * std::norm(error[bin]) / Bins;
    std::array<float, Bins> gain;
    for (size_t bin = 0; bin < Bins; ++bin) {
        const float power = std::norm(error[bin]);
        _nearPower[bin] = std::lerp(power, _nearPower[bin], NearMemory);
        gain[bin] = 1 / (_uncertainty[bin] * Size + (std::max(_nearPower[bin], power) + spread + FaintestNear) / Share);
    }
    for (size_t partition = 0; partition < Partitions; partition += 2)
        correct(partition, error, gain);
}

// Two partitions at a time, one as the real and one as the imaginary part of the same transform.
void EchoFilter::correct(size_t firstPartition, const Spectrum& error, const std::array<float, Bins>& gain) {
    Spectrum both(Size);
    for (size_t bin = 0; bin < Bins; ++bin) {
        std::complex<float> steps[2];
        for (const size_t which : {0, 1}) {
            const std::complex<float> played = reference(firstPartition + which)[bin];
            float& variance = _variance[firstPartition + which][bin];
            const float step = variance * gain[bin];
            steps[which] = step * product(std::conj(played), error[bin]);
            variance = (1 - Share * step * std::norm(played)) * variance +
                       Change * std::norm(_path[firstPartition + which][bin]);
        }
        both[bin] = steps[0] + turned(steps[1]);
        if (bin > 0 && bin < Bins - 1)
            both[Size - bin] = std::conj(steps[0]) + turned(std::conj(steps[1]));
    }
    // A partition is no longer than its frames; what goes beyond comes from the transform's wrapping round.
    _fft.invert(both);
    std::fill(both.begin() + PartitionFrames * FrameSamples, both.end(), 0);
    _fft.transform(both);
    for (size_t bin = 0; bin < Bins; ++bin) {
        const std::complex<float> there = both[bin];
        const std::complex<float> mirrored = std::conj(both[(Size - bin) % Size]);
        _path[firstPartition][bin] += (there + mirrored) * (0.5f / Size);
        _path[firstPartition + 1][bin] += turned(mirrored - there) * (0.5f / Size);
    }
}

float EchoFilter::coupling() const {
    float power = 0;
    for (size_t partition = 0; partition < Partitions; ++partition)
        for (size_t bin = FirstVoiceBin; bin < EndVoiceBin; ++bin)
            power += std::norm(_path[partition][bin]) + _variance[partition][bin];
    return power / float(EndVoiceBin - FirstVoiceBin);
}

} // namespace qivmme::audio
