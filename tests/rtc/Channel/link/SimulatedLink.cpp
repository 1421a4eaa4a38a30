#include "tests/rtc/Channel/link/SimulatedLink.h"

#include "rtc/src/clock/Clock.h"

namespace support {

using std::chrono::milliseconds;

void SimulatedLink::send(const Common::Stream& datagram) {
    constexpr long long IpAndUdpHeaders = 28;
    const auto now = rtc::monotonicTime();
    _freeAt = std::max(_freeAt, now);
    if (_freeAt - now > milliseconds(conditions.queueMs))
        return;
    if (conditions.kbps > 0)
        _freeAt +=
            std::chrono::nanoseconds((datagram.size() + IpAndUdpHeaders) * 1'000'000'000 / (conditions.kbps * 128LL));
    if (happens(conditions.loss))
        return;
    for (int copies = happens(conditions.duplication) ? 2 : 1; copies > 0; --copies)
        _underWay.emplace(_freeAt + milliseconds(conditions.delayMs + _random() % (conditions.jitterMs + 1)), datagram);
}

void SimulatedLink::deliver(const std::function<void(const Common::Stream&)>& receive) {
    const auto now = rtc::monotonicTime();
    while (!_underWay.empty() && _underWay.begin()->first <= now)
        receive(_underWay.extract(_underWay.begin()).mapped());
}

} // namespace support
