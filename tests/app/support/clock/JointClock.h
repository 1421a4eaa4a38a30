#pragma once

#include "app/base/MainQueue.h"
#include "rtc/src/clock/Clock.h"

namespace support {

/// Moves the app's clock, the stack's (which the loopback cloud and its rooms read too) and the service's together.
class JointClock {
public:
    /// Take `Running` when the stack has real sockets or media: its time then also passes by itself.
    explicit JointClock(mirovo::TestClock& app, rtc::DrivenClock::Mode mode = rtc::DrivenClock::Frozen)
        : _app(app), _stack(mode) {}

    /// From now on `peer.advance(seconds)` is called too, as a `peers::ApiServer` has it. The peer outlives the calls.
    template <class Peer>
    void include(Peer& peer) {
        _peers.push_back([&peer](std::chrono::seconds span) { peer.advance(span); });
    }

    /// Lets `span` pass in steps, and runs what falls due on the main thread after each.
    void advance(std::chrono::milliseconds span, std::chrono::milliseconds step = std::chrono::milliseconds(10));

private:
    mirovo::TestClock& _app;
    rtc::DrivenClock _stack;
    std::vector<std::function<void(std::chrono::seconds)>> _peers;
    /// The peers count whole seconds.
    std::chrono::milliseconds _owedToPeers{};
};

} // namespace support
