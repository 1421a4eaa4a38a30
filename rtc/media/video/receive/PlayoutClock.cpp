#include "rtc/media/video/receive/PlayoutClock.h"

#include <algorithm>
#include <vector>

namespace qivmme {
namespace {

constexpr size_t RememberedFrames = 60;

} // namespace

int64_t PlayoutClock::schedule(int64_t captureMs, int64_t nowMs) {
    _transits.push_back(nowMs - captureMs);
    if (_transits.size() > RememberedFrames)
        _transits.pop_front();
    std::vector<int64_t> sorted(_transits.begin(), _transits.end());
    const auto usual = sorted.begin() + static_cast<std::ptrdiff_t>((sorted.size() - 1) * 9 / 10);
    std::ranges::nth_element(sorted, usual);
    return std::min(captureMs + *usual, nowMs + MaxWaitMs);
}

} // namespace qivmme
