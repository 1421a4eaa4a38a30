#pragma once

#include "rtc/src/Channel/Channel.h"
#include "rtc/src/clock/Clock.h"
#include "tests/rtc/Channel/link/SimulatedLink.h"

#include <deque>
#include <vector>

namespace support {

/// A channel with the least owner it can have: one that notes all it is told.
struct ChannelEnd : Common::channel::ChannelListener {
    using Stream = Common::Stream;

    ChannelEnd(Common::channel::Mode mode, Common::channel::Seqno first) : channel(mode, *this, first) {
        if (mode == Common::channel::Mode::Realtime)
            channel.setOptions(true, Common::channel::RealtimeAggregationDelay);
    }

    void send(const Stream& message);

    Stream pullMessage() override;
    void onBytesCompleted(long long total) override { completedBytes = total; }
    void onSendReset() override { ++sendResets; }
    void onRateChanged(int kbps) override { dataKbps = kbps; }
    void onDatagram(const Stream& datagram) override { wire(datagram); }
    void onPeerRestarted() override { ++peerStarts; }
    void onMessage(const Stream& message) override { receive(message); }

    std::deque<Stream> outbox;
    std::vector<Stream> inbox;
    std::vector<Stream> datagrams;
    long long completedBytes = 0;
    int sendResets = 0;
    int peerStarts = 0;
    int dataKbps = 0;
    std::function<void(const Stream&)> wire = [this](const Stream& datagram) { datagrams.push_back(datagram); };
    std::function<void(const Stream&)> receive = [this](const Stream& message) { inbox.push_back(message); };
    Common::channel::Channel channel;
};

/// Two channels with a simulated link each way, on a frozen clock of their own.
struct ChannelPair {
    ChannelPair(Common::channel::Mode mode, const SimulatedLink::Conditions& conditions, unsigned seed = 1,
                Common::channel::Seqno firstOfA = 1000);

    /// Lets time pass by the millisecond; the channels are served every 20 ms, as a driver serves busy streams.
    /// `everyMs` runs before each step.
    void runFor(int ms, const std::function<void()>& everyMs = {});
    /// False when `done` has not come true within `limitMs` of the driven clock.
    bool runUntil(const std::function<bool()>& done, int limitMs = 600'000);

    rtc::DrivenClock clock;
    int elapsedMs = 0;
    SimulatedLink toB;
    SimulatedLink toA;
    ChannelEnd a;
    ChannelEnd b;
};

} // namespace support
