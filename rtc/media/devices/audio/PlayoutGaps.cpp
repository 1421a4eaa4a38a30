#include "rtc/media/devices/audio/PlayoutGaps.h"

#include "rtc/media/sound/Samples.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace qivmme::audio {
namespace {

using namespace std::chrono_literals;

/// After a longer pause it counts as another stream.
constexpr auto LongestGap = 250ms;
constexpr double ShortestGap = SamplesPerMs;
/// A request that is only late is followed at once by those that make up for it, at most a buffer with four of them.
constexpr int RequestsInLook = 8;
/// The sound card's clock isn't quite ours.
constexpr double MaxDriftInLook = 1;

} // namespace

size_t PlayoutGaps::onRequest(size_t samples, Clock::time_point now) {
    constexpr double None = std::numeric_limits<double>::lowest();
    if (now - std::exchange(_lastRequest, now) > LongestGap) {
        _start = now;
        _requests = 0;
        _requested = 0;
        _lead = None;
    }
    _requested += samples;
    _lead = std::max(_lead, double(_requested) - std::chrono::duration<double>(now - _start).count() * SampleRate);
    if (++_requests % RequestsInLook != 0)
        return 0;
    const double lead = std::exchange(_lead, None);
    const double gap = _usualLead - lead;
    // A stream's first requests fill its buffer.
    if (_requests <= 2 * RequestsInLook) {
        _usualLead = lead;
        return 0;
    }
    if (gap < ShortestGap) {
        _usualLead -= std::clamp(gap, -MaxDriftInLook, MaxDriftInLook);
        return 0;
    }
    _usualLead = lead;
    return static_cast<size_t>(gap);
}

} // namespace qivmme::audio
