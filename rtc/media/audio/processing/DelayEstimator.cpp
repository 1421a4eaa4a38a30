#include "rtc/media/audio/processing/DelayEstimator.h"

#include "rtc/media/audio/processing/CrossPhase.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

/// The search runs at 4 kHz, which holds most of a voice. These lengths and bins are at that rate.
constexpr int Decimation = 4;
constexpr int SpeakerLength = 4096;
constexpr int MicrophoneLength = 1536;
constexpr size_t FirstBin = 200;
constexpr size_t EndBin = 1900;

/// Of a correlation whose phases all agree.
constexpr float LeastPeak = 0.12f;
/// A reflection or a second speaker can now and then raise a later peak above that of the first sound.
constexpr float NearlyAsWell = 0.6f;
/// Syllables that happen to be alike can fool a few looks that overlap, but their peaks are low: all that agree come to
/// 1.8 together. An echo comes to 2 within half a second, and goes on to 4 and more.
constexpr float CertainStrength = 2;
constexpr size_t KeptLooks = 12;
constexpr int64_t Agreement = SamplesPerMs;

std::vector<float> newest(const SoundHistory& history, int length) {
    constexpr float LowPass[] = {1 / 16.f, 2 / 16.f, 3 / 16.f, 4 / 16.f, 3 / 16.f, 2 / 16.f, 1 / 16.f};
    const size_t count = static_cast<size_t>(length) * Decimation + std::size(LowPass);
    const std::vector<float> sound = history.range(history.end() - static_cast<int64_t>(count), count);
    std::vector<float> decimated(static_cast<size_t>(length));
    for (size_t i = 0; i < decimated.size(); ++i)
        for (size_t tap = 0; tap < std::size(LowPass); ++tap)
            decimated[i] += LowPass[tap] * sound[i * Decimation + tap];
    return decimated;
}

} // namespace

std::optional<DelayEstimator::Finding> DelayEstimator::look(const SoundHistory& speaker,
                                                            const SoundHistory& microphone) {
    const std::optional<Look> found = firstEcho(speaker, microphone);
    if (!found)
        return {};
    _recent.push_back(*found);
    if (_recent.size() > KeptLooks)
        _recent.pop_front();
    float strength = 0;
    for (const Look& look : _recent)
        strength += std::abs(look.lag - found->lag) <= Agreement ? look.strength : 0;
    return Finding{found->lag, strength > CertainStrength};
}

std::optional<DelayEstimator::Look> DelayEstimator::firstEcho(const SoundHistory& speaker,
                                                              const SoundHistory& microphone) const {
    const std::vector<float> played = newest(speaker, SpeakerLength);
    std::vector<float> heard = newest(microphone, MicrophoneLength);
    if (!isAudible(played) || !isAudible(heard))
        return {};
    taper(heard);
    std::vector<float> correlation =
        _fft.inverse(crossPhase(_fft.forward(played), _fft.forward(heard), FirstBin, EndBin));
    correlation.resize(SpeakerLength - MicrophoneLength + 1);

    // A speaker that is wired the other way round gives a negative peak.
    std::ranges::transform(correlation, correlation.begin(), [](float value) { return std::abs(value); });
    const float peak = std::ranges::max(correlation);
    const float strength = peak / (2 * (EndBin - FirstBin));
    if (strength < LeastPeak)
        return {};
    // The newest of the speaker's sound has the shortest delay.
    auto first = std::find_if(correlation.rbegin(), correlation.rend(),
                              [peak](float value) { return value > NearlyAsWell * peak; });
    while (first + 1 != correlation.rend() && first[1] > *first)
        ++first;
    const int64_t delay = (first - correlation.rbegin()) * Decimation;
    return Look{speaker.end() - microphone.end() - delay, strength};
}

int DelayEstimator::spread() const {
    std::vector<int64_t> lags;
    for (const Look& look : _recent)
        lags.push_back(look.lag);
    std::ranges::sort(lags);
    int64_t distances = 0;
    for (const int64_t lag : lags)
        distances += std::abs(lag - lags[lags.size() / 2]);
    return lags.empty() ? 0 : static_cast<int>(distances / std::ssize(lags));
}

} // namespace qivmme::audio
