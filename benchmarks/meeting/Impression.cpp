#include "benchmarks/meeting/Impression.h"

#include "benchmarks/support/FrozenTime.h"

#include <chrono>
#include <cmath>

using qivmme::audio::SamplesPerMs;

namespace {

constexpr size_t PieceSamples = 500 * SamplesPerMs;
constexpr size_t LongestSoundDelay = 1000 * SamplesPerMs;
constexpr double AudibleDb = -35;

} // namespace

double steadyMs() {
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

double Impression::framesPerSecond() const {
    return 1000 * double(pictures.size()) / (toMs - fromMs);
}

double Impression::frozenPercent() const {
    bench::FrozenTime frozen(fromMs);
    for (const Picture& picture : pictures)
        frozen.endGap(picture.shownMs);
    frozen.endGap(toMs);
    return 100 * frozen.sumMs() / (toMs - fromMs);
}

double Impression::concealedPercent() const {
    return 100 * double(concealedMs) / (toMs - fromMs);
}

std::vector<double> Impression::pictureDelaysMs() const {
    std::vector<double> delays;
    for (const Picture& picture : pictures)
        delays.push_back(picture.ageMs);
    return delays;
}

std::vector<double> Impression::soundDelaysMs(support::SoundSpan voice) const {
    const auto spokenAtStart = size_t(std::llround((soundStartMs - voiceStartMs) * SamplesPerMs));
    std::vector<double> delays;
    for (size_t at = 0; at + PieceSamples + LongestSoundDelay <= sound.size(); at += PieceSamples) {
        support::Sound spoken(PieceSamples);
        for (size_t index = 0; index < spoken.size(); ++index)
            spoken[index] = voice[(spokenAtStart + at + index) % voice.size()];
        const auto played = support::SoundSpan(sound).subspan(at, PieceSamples + LongestSoundDelay);
        if (support::levelDb(spoken) > AudibleDb)
            delays.push_back(double(support::lagOf(played, spoken)) / SamplesPerMs);
    }
    return delays;
}
