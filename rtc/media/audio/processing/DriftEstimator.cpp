#include "rtc/media/audio/processing/DriftEstimator.h"

#include "rtc/media/audio/processing/CrossPhase.h"
#include "rtc/media/audio/processing/SoundHistory.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

constexpr size_t FirstBin = ShiftMeter::FirstBin;
constexpr size_t EndBin = ShiftMeter::EndBin;

/// How far from the last shift the next is looked for, in samples.
constexpr double SearchRange = 8;
constexpr double LeastMatch = 0.25;
constexpr int MaxFailures = 16;
constexpr float PathMemory = 0.9f;

constexpr size_t MinPoints = 5;
constexpr size_t MaxPoints = 60;
/// A line that rises by less than this many samples is noise: the two devices share a clock.
constexpr double LeastRise = 0.3;
constexpr double MaxDrift = 1e-3;

} // namespace

void DriftEstimator::look(std::vector<float> reference, std::vector<float> microphone, int64_t position, double lag) {
    taper(reference);
    taper(microphone);
    if (!isAudible(reference) || !isAudible(microphone))
        return;
    const Spectrum path = crossPhase(_fft.forward(microphone), _fft.forward(reference), FirstBin, EndBin);
    if (_path.empty()) {
        _path = path;
        return;
    }
    const std::optional<double> shift = shiftOf(path);
    if (!shift) {
        // A first block that the near talker has spoilt is not worth waiting on.
        if (++_failures > (_points.empty() ? 1 : MaxFailures))
            restart();
        return;
    }
    _failures = 0;
    _shift = *shift;
    for (size_t bin = FirstBin; bin < EndBin; ++bin)
        _path[bin] = PathMemory * _path[bin] + path[bin] * ShiftMeter::turnBack(bin, _shift);
    _points.push_back({position, lag + _shift});
    if (_points.size() > MaxPoints)
        _points.pop_front();
    if (_points.size() >= MinPoints)
        fitLine();
}

void DriftEstimator::restart() {
    _path.clear();
    _points.clear();
    _shift = 0;
    _failures = 0;
}

std::optional<double> DriftEstimator::shiftOf(const Spectrum& path) const {
    Spectrum change(EndBin);
    double perfectMatch = 0;
    for (size_t bin = FirstBin; bin < EndBin; ++bin) {
        change[bin] = path[bin] * std::conj(_path[bin]);
        perfectMatch += std::abs(change[bin]);
    }
    const ShiftMeter::Shift found = ShiftMeter::find(change, _shift, SearchRange);
    return found.match > LeastMatch * perfectMatch ? std::optional(found.samples) : std::nullopt;
}

// The median of the slopes between all pairs of points, which a few wrong ones don't move.
void DriftEstimator::fitLine() {
    std::vector<double> slopes;
    for (auto later = _points.begin(); later != _points.end(); ++later)
        for (auto earlier = _points.begin(); earlier != later; ++earlier)
            slopes.push_back((later->lag - earlier->lag) / double(later->position - earlier->position));
    const auto median = slopes.begin() + std::ssize(slopes) / 2;
    std::ranges::nth_element(slopes, median);
    const double rise = *median * double(_points.back().position - _points.front().position);
    _drift = std::abs(rise) < LeastRise ? 0 : std::clamp(*median, -MaxDrift, MaxDrift);
}

} // namespace qivmme::audio
