#include "rtc/media/video/receive/PlayoutClock.h"

#include <algorithm>
#include <vector>

namespace qivmme {
namespace {

constexpr size_t RememberedFrames = 60;
/// Long enough that the picture doesn't change its delay, which shows, with every few losses.
constexpr int64_t RememberRepairsMs = 10'000;
/// Fewer repairs in that time, one in sixty frames, are not worth the delay.
constexpr size_t ManyRepairs = 5;
constexpr size_t MaxRepairs = 300;

/// The time by which nine of ten have arrived.
int64_t usualOf(std::vector<int64_t> transits) {
    const auto usual = transits.begin() + static_cast<std::ptrdiff_t>((transits.size() - 1) * 9 / 10);
    std::ranges::nth_element(transits, usual);
    return *usual;
}

} // namespace

int64_t PlayoutClock::schedule(int64_t captureMs, int64_t nowMs) {
    _transits.push_back(nowMs - captureMs);
    if (_transits.size() > RememberedFrames)
        _transits.pop_front();
    int64_t wait = usualOf({_transits.begin(), _transits.end()});

    while (!_repairs.empty() && nowMs - _repairs.front().arrivalMs > RememberRepairsMs)
        _repairs.pop_front();
    if (_repairs.size() >= ManyRepairs) {
        std::vector<int64_t> repairs;
        for (const Repair& repair : _repairs)
            repairs.push_back(repair.transitMs);
        wait = std::max(wait, std::min(usualOf(std::move(repairs)), std::ranges::min(_transits) + MaxRepairWaitMs));
    }
    return std::min(captureMs + wait, nowMs + MaxWaitMs);
}

void PlayoutClock::addRepair(int64_t captureMs, int64_t nowMs) {
    _repairs.push_back({nowMs, nowMs - captureMs});
    if (_repairs.size() > MaxRepairs)
        _repairs.pop_front();
}

} // namespace qivmme
