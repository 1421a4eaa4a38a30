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
/// A reflection, or the near talker, can now and then raise another peak above that of the direct sound.
constexpr float NearlyAsWell = 0.6f;
/// Two syllables that happen to be alike can fool one look, and the next one that overlaps it; but not a third.
constexpr int LooksThatMustAgree = 3;
constexpr size_t KeptLooks = 5;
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

std::optional<int64_t> DelayEstimator::look(const SoundHistory& speaker, const SoundHistory& microphone,
                                            std::optional<int64_t> knownLag) {
    const std::optional<int64_t> lag = strongestLag(speaker, microphone, knownLag);
    if (!lag)
        return {};
    _recentLags.push_back(*lag);
    if (_recentLags.size() > KeptLooks)
        _recentLags.pop_front();
    const auto agrees = [&](int64_t other) { return std::abs(other - *lag) <= Agreement; };
    return std::ranges::count_if(_recentLags, agrees) >= LooksThatMustAgree ? lag : std::nullopt;
}

std::optional<int64_t> DelayEstimator::strongestLag(const SoundHistory& speaker, const SoundHistory& microphone,
                                                    std::optional<int64_t> knownLag) const {
    const std::vector<float> played = newest(speaker, SpeakerLength);
    std::vector<float> heard = newest(microphone, MicrophoneLength);
    if (!isAudible(played) || !isAudible(heard))
        return {};
    taper(heard);
    std::vector<float> correlation =
        _fft.inverse(crossPhase(_fft.forward(played), _fft.forward(heard), FirstBin, EndBin));
    correlation.resize(SpeakerLength - MicrophoneLength + 1);

    // A speaker that is wired the other way round gives a negative peak.
    const auto peak = std::ranges::max_element(correlation, {}, [](float value) { return std::abs(value); });
    if (std::abs(*peak) < LeastPeak * (EndBin - FirstBin))
        return {};
    const int64_t firstLag = speaker.end() - microphone.end() - (SpeakerLength - MicrophoneLength) * Decimation;
    const auto lagAt = [&](ptrdiff_t index) { return firstLag + index * Decimation; };
    for (ptrdiff_t index = 0; knownLag && index < std::ssize(correlation); ++index)
        if (std::abs(lagAt(index) - *knownLag) <= Decimation &&
            std::abs(correlation[index]) > NearlyAsWell * std::abs(*peak))
            return knownLag;
    return lagAt(peak - correlation.begin());
}

int DelayEstimator::spread() const {
    std::vector<int64_t> lags(_recentLags.begin(), _recentLags.end());
    std::ranges::sort(lags);
    int64_t distances = 0;
    for (const int64_t lag : lags)
        distances += std::abs(lag - lags[lags.size() / 2]);
    return lags.empty() ? 0 : static_cast<int>(distances / std::ssize(lags));
}

} // namespace qivmme::audio
