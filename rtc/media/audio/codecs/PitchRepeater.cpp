#include "rtc/media/audio/codecs/PitchRepeater.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace qivmme::audio {
namespace {

/// Voices of 400 Hz down to 66 Hz.
constexpr size_t ShortestPeriod = 40;
constexpr size_t LongestPeriod = 240;
constexpr size_t ComparedSamples = 20 * SamplesPerMs;

constexpr size_t BlendSamples = 4 * SamplesPerMs;
constexpr float FadeStart = 10 * SamplesPerMs;
constexpr float FadeEnd = 60 * SamplesPerMs;

/// How far back the end of the sound finds its best likeness.
size_t pitchPeriodOf(SampleSpan sound) {
    const SampleSpan newest = sound.last(ComparedSamples);
    size_t best = LongestPeriod;
    double bestLikeness = 0;
    for (size_t period = ShortestPeriod; period <= LongestPeriod; ++period) {
        const SampleSpan earlier = sound.last(ComparedSamples + period).first(ComparedSamples);
        const double energy = std::inner_product(earlier.begin(), earlier.end(), earlier.begin(), 1.0);
        const double likeness =
            std::inner_product(earlier.begin(), earlier.end(), newest.begin(), 0.0) / std::sqrt(energy);
        if (likeness > bestLikeness) {
            best = period;
            bestLikeness = likeness;
        }
    }
    return best;
}

} // namespace

void PitchRepeater::pass(std::span<int16_t> sound) {
    const size_t blended = _period.empty() ? 0 : std::min(sound.size(), BlendSamples);
    for (size_t i = 0; i < blended; ++i)
        sound[i] = toSample(std::lerp(nextSample(), float(sound[i]), float(i + 1) / float(blended)));
    _period.clear();
    remember(sound);
}

void PitchRepeater::conceal(std::span<int16_t> sound) {
    if (_period.empty())
        takeLastPeriod();
    for (int16_t& sample : sound)
        sample = toSample(nextSample());
    remember(sound);
}

void PitchRepeater::takeLastPeriod() {
    const size_t length = pitchPeriodOf(_history);
    const SampleSpan period = SampleSpan(_history).last(length);
    _period.assign(period.begin(), period.end());
    // Its start is bent to follow from its end, as it followed from the sample before it.
    const auto step = float(period.back() - _history[_history.size() - length - 1]);
    const size_t bent = length / 4;
    for (size_t i = 0; i < bent; ++i)
        _period[i] += step * float(bent - i) / float(bent);
    _samplesConcealed = 0;
}

float PitchRepeater::nextSample() {
    const float gain = std::clamp((FadeEnd - float(_samplesConcealed)) / (FadeEnd - FadeStart), 0.f, 1.f);
    return gain * _period[_samplesConcealed++ % _period.size()];
}

void PitchRepeater::remember(SampleSpan sound) {
    append(_history, sound);
    _history.erase(_history.begin(), _history.begin() + std::ssize(sound));
}

} // namespace qivmme::audio
