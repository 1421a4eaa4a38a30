#include "rtc/src/client/qod/BitrateStats.h"

namespace rtc::qod {
namespace {

constexpr Ms Window = 2000;
/// Packets that span less than this are one burst, which says nothing about a rate; it counts as a second's worth.
constexpr Ms ShortestSpan = 33;

} // namespace

void BitrateStats::Add(size_t bytes, Ms now) {
    if (_records.empty() || _records.back().time != now)
        _records.push_back({now, 0});
    _records.back().bytes += bytes;
    _sum += bytes;
    prune(now);
}

uint32_t BitrateStats::Rate(Ms now) {
    prune(now);
    const Ms span = _records.empty() ? 0 : now - _records.front().time;
    return static_cast<uint32_t>(static_cast<float>(_sum) * 8 * 1000 / (span < ShortestSpan ? 1000 : span) + 0.5f);
}

void BitrateStats::prune(Ms now) {
    for (; !_records.empty() && now - _records.front().time > Window; _records.pop_front())
        _sum -= _records.front().bytes;
}

} // namespace rtc::qod
