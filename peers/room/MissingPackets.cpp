#include "peers/room/MissingPackets.h"

namespace peers {
namespace {

/// Far below a round trip, since the question may be lost too. A client repeats a packet once a round trip at most.
constexpr int64_t AskAgainMs = 10;
constexpr int64_t GiveUpMs = 800;
/// A longer gap is an outage, and what it has swallowed is stale.
constexpr int64_t LongestGap = 100;

} // namespace

std::optional<int> MissingPackets::onArrival(uint16_t seq) {
    const std::optional<int64_t> newest = _numbers.newest();
    const int64_t number = _numbers.unwrap(seq);
    _missing.erase(number);
    if (newest && number <= *newest)
        return std::nullopt;

    const int64_t gap = newest ? number - *newest - 1 : 0;
    if (gap > 0 && gap <= LongestGap) {
        for (int64_t missed = number - gap; missed < number; ++missed)
            _missing.try_emplace(missed);
        _sinceAsked = rtc::Stopwatch::due();
    }
    while (std::ssize(_missing) > LongestGap)
        _missing.erase(_missing.begin());
    return int(gap);
}

std::vector<uint16_t> MissingPackets::takeDue() {
    std::erase_if(_missing, [](const auto& missed) { return missed.second.elapsed() > GiveUpMs; });
    std::vector<uint16_t> due;
    if (!_missing.empty() && _sinceAsked.restartAfter(AskAgainMs))
        for (const auto& [number, since] : _missing)
            due.push_back(uint16_t(number));
    return due;
}

} // namespace peers
