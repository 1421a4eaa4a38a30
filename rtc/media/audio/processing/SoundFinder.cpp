#include "rtc/media/audio/processing/SoundFinder.h"

#include "rtc/media/audio/processing/CrossPhase.h"
#include "rtc/media/audio/processing/SoundHistory.h"

#include <algorithm>
#include <numeric>

namespace qivmme::audio {
namespace {

/// 200 Hz to 4 kHz.
constexpr size_t FirstBin = 100;
constexpr size_t EndBin = 2000;

/// How much higher than the next one the correlation's peak must be.
constexpr float ClearlyBetter = 1.5f;
constexpr ptrdiff_t PeakWidth = SamplesPerMs;
/// Where the piece has less than this share of the sound's power it can't hold it.
constexpr float LeastPower = 0.2f;

float energyOf(std::span<const float> sound) {
    return std::inner_product(sound.begin(), sound.end(), sound.begin(), 0.f);
}

} // namespace

std::optional<double> SoundFinder::find(std::vector<float> piece, const std::vector<float>& sound) const {
    if (!isAudible(piece) || !isAudible(sound))
        return {};
    const float pieceEnergy = energyOf(piece);
    taper(piece);
    const std::vector<float> correlation =
        _fft.inverse(crossPhase(_fft.forward(sound), _fft.forward(piece), FirstBin, EndBin));
    const std::span<const float> places(correlation.data(), sound.size() - piece.size() + 1);

    const ptrdiff_t best = std::ranges::max_element(places) - places.begin();
    float next = 0;
    for (ptrdiff_t place = 0; place < std::ssize(places); ++place)
        if (std::abs(place - best) > PeakWidth)
            next = std::max(next, places[place]);
    if (places[best] < ClearlyBetter * next ||
        pieceEnergy < LeastPower * energyOf(std::span(sound).subspan(best, piece.size())))
        return {};

    // The top of the parabola through the peak and its neighbours.
    if (best == 0 || best + 1 == std::ssize(places))
        return double(best);
    const float before = places[best - 1];
    const float after = places[best + 1];
    return double(best) + (after - before) / (2 * (2 * places[best] - before - after));
}

} // namespace qivmme::audio
