#include "rtc/media/audio/processing/DriftEstimator.h"

#include "rtc/media/audio/processing/CrossPhase.h"
#include "rtc/media/audio/processing/SoundHistory.h"

#include <algorithm>
#include <numbers>

namespace qivmme::audio {
namespace {

/// 200 Hz to 4 kHz.
constexpr size_t FirstBin = 50;
constexpr size_t EndBin = 1024;

/// How far from the last shift the next is looked for, and in which steps, in samples.
constexpr double SearchRange = 8;
constexpr double SearchStep = 0.5;
constexpr double LeastMatch = 0.25;
constexpr int MaxFailures = 16;
constexpr float PathMemory = 0.9f;

constexpr size_t MinPoints = 5;
constexpr size_t MaxPoints = 60;
/// A line that rises by less than this many samples is noise: the two devices share a clock.
constexpr double LeastRise = 0.3;
constexpr double MaxDrift = 1e-3;

double medianOf(std::vector<double> values) {
    const auto middle = values.begin() + std::ssize(values) / 2;
    std::ranges::nth_element(values, middle);
    return *middle;
}

/// What a shift by so many samples does to a bin, taken back.
std::complex<float> turnBack(size_t bin, double shift) {
    constexpr double RadiansPerBin = 2 * std::numbers::pi / DriftEstimator::BlockLength;
    return std::polar(1.f, static_cast<float>(-RadiansPerBin * double(bin) * shift));
}

/// How well the phases fit a shift: the sum over all bins.
double matchAt(const Spectrum& phases, double shift) {
    const std::complex<float> step = turnBack(1, shift);
    std::complex<float> turn = turnBack(FirstBin, shift);
    double match = 0;
    for (size_t bin = FirstBin; bin < EndBin; ++bin, turn *= step)
        match += phases[bin].real() * turn.real() - phases[bin].imag() * turn.imag();
    return match;
}

/// The top of the parabola through the matches at and beside `shift`.
double refined(const Spectrum& phases, double shift, double step) {
    const double before = matchAt(phases, shift - step);
    const double after = matchAt(phases, shift + step);
    const double bend = 2 * matchAt(phases, shift) - before - after;
    return bend > 0 ? shift + step * std::clamp((after - before) / (2 * bend), -1.0, 1.0) : shift;
}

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
        if (++_failures > MaxFailures)
            restart();
        return;
    }
    _failures = 0;
    _shift = *shift;
    for (size_t bin = FirstBin; bin < EndBin; ++bin)
        _path[bin] = PathMemory * _path[bin] + path[bin] * turnBack(bin, _shift);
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
    double best = _shift;
    double bestMatch = 0;
    for (double shift = _shift - SearchRange; shift <= _shift + SearchRange; shift += SearchStep)
        if (const double match = matchAt(change, shift); match > bestMatch) {
            best = shift;
            bestMatch = match;
        }
    if (bestMatch < LeastMatch * perfectMatch)
        return {};
    return refined(change, refined(change, best, SearchStep), SearchStep / 4);
}

// The median of the slopes between all pairs of points isn't moved by a few wrong ones.
void DriftEstimator::fitLine() {
    std::vector<double> slopes;
    for (auto later = _points.begin(); later != _points.end(); ++later)
        for (auto earlier = _points.begin(); earlier != later; ++earlier)
            slopes.push_back((later->lag - earlier->lag) / double(later->position - earlier->position));
    const double slope = medianOf(std::move(slopes));
    const int64_t begin = _points.front().position;

    std::vector<double> heights;
    for (const Point& point : _points)
        heights.push_back(point.lag - slope * double(point.position - begin));
    const double height = medianOf(heights);
    for (double& each : heights)
        each = std::abs(each - height);
    // After a jump by a few samples there are two lines, and what seems to be a slope is the step between them.
    if (medianOf(std::move(heights)) > LeastRise) {
        _points = {_points.back()};
        return;
    }
    const double rise = slope * double(_points.back().position - begin);
    _drift = std::abs(rise) < LeastRise ? 0 : std::clamp(slope, -MaxDrift, MaxDrift);
}

} // namespace qivmme::audio
