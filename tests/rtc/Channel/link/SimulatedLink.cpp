#include "tests/rtc/Channel/link/SimulatedLink.h"

#include "rtc/src/toolbox/Stopwatch.h"

namespace support {

void SimulatedLink::send(const Common::Stream& datagram) {
    const auto arrivalMs = _link.arrivalMs(datagram.size(), double(rtc::monotonicMs()),
                                           {.loss = conditions.loss,
                                            .delayMs = conditions.delayMs,
                                            .rate = conditions.rate,
                                            .queueMs = conditions.queueMs},
                                           _random);
    if (!arrivalMs)
        return;
    for (int copies = std::bernoulli_distribution(conditions.duplication)(_random) ? 2 : 1; copies > 0; --copies)
        _underWay.emplace(*arrivalMs + _random() % (conditions.jitterMs + 1), datagram);
}

void SimulatedLink::deliver(const std::function<void(const Common::Stream&)>& receive) {
    const auto nowMs = double(rtc::monotonicMs());
    while (!_underWay.empty() && _underWay.begin()->first <= nowMs)
        receive(_underWay.extract(_underWay.begin()).mapped());
}

} // namespace support
