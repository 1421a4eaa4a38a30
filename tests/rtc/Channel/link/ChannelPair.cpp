#include "tests/rtc/Channel/link/ChannelPair.h"

namespace support {

using Common::Stream;

void ChannelEnd::send(const Stream& message) {
    outbox.push_back(message);
    channel.run();
}

Stream ChannelEnd::pullMessage() {
    if (outbox.empty())
        return {};
    const Stream message = std::move(outbox.front());
    outbox.pop_front();
    return message;
}

ChannelPair::ChannelPair(Common::channel::Mode mode, const SimulatedLink::Conditions& conditions, unsigned seed,
                         Common::channel::Seqno firstOfA)
    : toB(conditions, 2 * seed), toA(conditions, 2 * seed + 1), a(mode, firstOfA), b(mode, 50000) {
    a.wire = [this](const Stream& datagram) { toB.send(datagram); };
    b.wire = [this](const Stream& datagram) { toA.send(datagram); };
}

void ChannelPair::runFor(int ms, const std::function<void()>& everyMs) {
    for (; ms > 0; --ms) {
        if (everyMs)
            everyMs();
        clock.advance(std::chrono::milliseconds(1));
        ++elapsedMs;
        toB.deliver([this](const Stream& datagram) { b.channel.input(datagram); });
        toA.deliver([this](const Stream& datagram) { a.channel.input(datagram); });
        if (elapsedMs % 20 == 0) {
            a.channel.run();
            b.channel.run();
        }
    }
}

bool ChannelPair::runUntil(const std::function<bool()>& done, int limitMs) {
    for (; limitMs > 0 && !done(); --limitMs)
        runFor(1);
    return done();
}

} // namespace support
