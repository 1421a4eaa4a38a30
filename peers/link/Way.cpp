#include "peers/link/Way.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace peers {
namespace {

constexpr size_t HeaderSize = 28;
constexpr auto LongestQueue = 300ms;
constexpr auto ShortestRetransmissionTimeout = 200ms;

} // namespace

std::optional<Way::Time> Way::carryDatagram(size_t size, const LinkFaults& faults, Time now) {
    if (_busyUntil - now > LongestQueue || loses(faults))
        return std::nullopt;
    return transmit(size, faults, now);
}

Way::Time Way::carrySegment(size_t size, const LinkFaults& faults, Time now) {
    Time arrival = transmit(size, faults, now);
    while (!faults.isOut() && loses(faults))
        arrival += ShortestRetransmissionTimeout + 2 * faults.delay;
    return arrival;
}

Way::Time Way::transmit(size_t size, const LinkFaults& faults, Time now) {
    const std::chrono::microseconds duration(faults.rate == 0 ? 0 : (size + HeaderSize) * 8'000'000 / faults.rate);
    _busyUntil = std::max(_busyUntil, now) + duration;
    return _busyUntil + faults.delay;
}

} // namespace peers
