#include "peers/link/Way.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace peers {
namespace {

constexpr size_t UdpHeaders = 28;
constexpr size_t TcpHeaders = 40;
constexpr size_t UsualLargestPacket = 1500;
constexpr auto LongestQueue = 300ms;
constexpr auto ShortestRetransmissionTimeout = 200ms;

} // namespace

std::optional<Way::Time> Way::carryDatagram(size_t size, Time now) {
    const bool isTooLarge = _faults.largestPacket > 0 && size + UdpHeaders > _faults.largestPacket;
    if (_faults.blocksDatagrams || isTooLarge || _busyUntil - now > LongestQueue || loses())
        return std::nullopt;
    return transmit(size, now);
}

Way::Time Way::carrySegment(size_t size, Time now) {
    Time arrival = transmit(size, now);
    while (!isOut() && loses())
        arrival += ShortestRetransmissionTimeout + 2 * _faults.delay;
    return arrival;
}

size_t Way::longestSegment() const {
    return (_faults.largestPacket > 0 ? _faults.largestPacket : UsualLargestPacket) - TcpHeaders;
}

Way::Time Way::transmit(size_t size, Time now) {
    const std::chrono::microseconds duration(_faults.rate == 0 ? 0 : (size + UdpHeaders) * 8'000'000 / _faults.rate);
    _busyUntil = std::max(_busyUntil, now) + duration;
    return _busyUntil + _faults.delay;
}

} // namespace peers
