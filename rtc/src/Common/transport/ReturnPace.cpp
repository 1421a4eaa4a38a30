#include "rtc/src/Common/transport/ReturnPace.h"

#include <algorithm>

namespace Common {
namespace {

constexpr unsigned SoonMs = 60'000;
constexpr unsigned ShortestRestMs = 15'000;
constexpr unsigned LongestRestMs = 600'000;

} // namespace

ReturnPace ReturnPace::afterComingUp(unsigned now) const {
    ReturnPace next = *this;
    next._changedAt = now;
    return next;
}

ReturnPace ReturnPace::afterBlockage(unsigned now) const {
    ReturnPace next;
    next._changedAt = now;
    if (now - _changedAt < SoonMs)
        next._restMs = std::clamp(2 * _restMs, ShortestRestMs, LongestRestMs);
    return next;
}

} // namespace Common
