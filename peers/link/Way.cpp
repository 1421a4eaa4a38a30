#include "peers/link/Way.h"

using namespace std::chrono_literals;

namespace peers {
namespace {

using Milliseconds = std::chrono::duration<double, std::milli>;

constexpr size_t TcpHeaders = 40;
constexpr size_t UsualLargestPacket = 1500;
constexpr auto ShortestRetransmissionTimeout = 200ms;

double asMs(Way::Time time) {
    return Milliseconds(time.time_since_epoch()).count();
}

Way::Time asTime(double ms) {
    return Way::Time(std::chrono::duration_cast<Way::Time::duration>(Milliseconds(ms)));
}

} // namespace

std::optional<Way::Time> Way::carryDatagram(size_t size, Time now) {
    const bool isTooLarge = _faults.largestPacket > 0 && size + rtc::BadLink::HeaderBytes > _faults.largestPacket;
    if (_faults.blocksDatagrams || isTooLarge)
        return std::nullopt;
    const auto arrivalMs = _link.arrivalMs(size, asMs(now), conditions(), _random);
    return arrivalMs ? std::optional(asTime(*arrivalMs)) : std::nullopt;
}

Way::Time Way::carrySegment(size_t size, Time now) {
    Time arrival = asTime(_link.certainArrivalMs(size + TcpHeaders, asMs(now), conditions()));
    while (!isOut() && std::bernoulli_distribution(_faults.loss)(_random))
        arrival += ShortestRetransmissionTimeout + 2 * _faults.delay;
    return arrival;
}

size_t Way::longestSegment() const {
    return (_faults.largestPacket > 0 ? _faults.largestPacket : UsualLargestPacket) - TcpHeaders;
}

rtc::LinkConditions Way::conditions() const {
    return {.loss = _faults.loss, .delayMs = int(_faults.delay.count()), .rate = _faults.rate};
}

} // namespace peers
