// The reliable channel over a simulated path of 10 Mbit/s with a round trip of 50 ms that loses datagrams both ways.
// All figures but the last are in simulated time, and so the same on every machine: a missed goal is a change for the
// worse.
#include "benchmarks/support/Report.h"
#include "tests/rtc/Channel/link/ChannelPair.h"
#include "tests/rtc/Channel/link/Messages.h"

#include <stdexcept>
#include <string>

namespace {

using Common::Stream;
using Common::channel::Mode;
using support::ChannelPair;

constexpr int MessageSize = 1000;
constexpr int RunMs = 60'000;
constexpr unsigned Seeds = 5;

support::SimulatedLink::Conditions path(int lossPercent) {
    return {.loss = lossPercent / 100.0, .delayMs = 25, .rate = 10'000'000};
}

/// Delivered bytes while the sender always has more.
long long flood(ChannelPair& pair, int ms) {
    const Stream message = support::patterned(0, MessageSize);
    long long delivered = 0;
    pair.b.receive = [&](const Stream& arrived) { delivered += arrived.size(); };
    pair.runFor(ms, [&] { pair.a.outbox.resize(4096, message); });
    if (pair.a.sendResets > 0)
        throw std::runtime_error("the channel restarted");
    return delivered;
}

double throughputKbits(int lossPercent) {
    long long delivered = 0;
    for (unsigned seed = 1; seed <= Seeds; ++seed) {
        ChannelPair pair(Mode::Reliable, path(lossPercent), seed);
        delivered += flood(pair, RunMs);
    }
    return delivered * 8.0 / (Seeds * RunMs);
}

/// From hand-over to delivery, of 50 messages a second: well within the rate, so that none waits behind others.
std::vector<double> deliveryDelays(int lossPercent) {
    std::vector<double> delays;
    for (unsigned seed = 1; seed <= Seeds; ++seed) {
        ChannelPair pair(Mode::Reliable, path(lossPercent), seed);
        std::deque<int> sentAt;
        pair.b.receive = [&](const Stream&) {
            delays.push_back(pair.elapsedMs - sentAt.front());
            sentAt.pop_front();
        };
        pair.runFor(RunMs, [&] {
            if (pair.elapsedMs % 20 == 0) {
                sentAt.push_back(pair.elapsedMs);
                pair.a.send(support::patterned(0, MessageSize));
            }
        });
        if (!pair.runUntil([&] { return sentAt.empty(); }))
            throw std::runtime_error("messages were lost");
    }
    return delays;
}

struct Recovery {
    /// From the path's return until a message arrives again, and until all that were sent in the outage have arrived.
    int firstMs = 0;
    int backlogMs = 0;
};

/// Messages go on being sent, evenly, before, in and after the outage, one way or both. Those to `b` are looked at.
Recovery recoveryFromOutage(int kbits, int outageMs, bool bothWays) {
    ChannelPair pair(Mode::Reliable, path(0));
    long long sent = 0;
    long long arrived = 0;
    pair.b.receive = [&](const Stream&) { ++arrived; };
    const auto produce = [&] {
        for (; sent * MessageSize * 8 < 1LL * kbits * pair.elapsedMs; ++sent) {
            pair.a.send(support::patterned(0, MessageSize));
            if (bothWays)
                pair.b.send(support::patterned(0, MessageSize));
        }
    };
    pair.runFor(3000, produce);
    pair.toB.conditions.loss = pair.toA.conditions.loss = 1;
    pair.runFor(outageMs, produce);
    pair.toB.conditions.loss = pair.toA.conditions.loss = 0;

    const int returnMs = pair.elapsedMs;
    const long long backlog = sent;
    const auto msUntil = [&](long long count) {
        while (arrived < count) {
            if (pair.a.sendResets > 0)
                throw std::runtime_error("the channel restarted");
            pair.runFor(1, produce);
        }
        return pair.elapsedMs - returnMs;
    };
    return {msUntil(arrived + 1), msUntil(backlog)};
}

/// The worst of outages from 9 to 12 s, since it matters where in the time-out's cycle the path returns.
void reportOutage(int kbits, double goalMs) {
    Recovery worst;
    for (int outageMs = 9000; outageMs <= 12'000; outageMs += 250) {
        for (const bool bothWays : {false, true}) {
            const Recovery one = recoveryFromOutage(kbits, outageMs, bothWays);
            worst = {std::max(worst.firstMs, one.firstMs), std::max(worst.backlogMs, one.backlogMs)};
        }
    }
    const std::string name = "channel.outage10.at" + std::to_string(kbits);
    bench::report(name + ".first", worst.firstMs, "ms");
    bench::report(name + ".backlog", worst.backlogMs, "ms", bench::atMost(goalMs));
}

/// What this machine spends on a message, at both ends and in the link together.
double microsecondsPerMessage() {
    ChannelPair pair(Mode::Reliable, {.loss = 0.01, .delayMs = 5});
    pair.a.channel.setRate(200'000, 200'000);
    const bench::Stopwatch watch;
    const long long messages = flood(pair, 20'000) / MessageSize;
    return watch.microseconds() / static_cast<double>(messages);
}

} // namespace

int main() {
    const auto reportLoss = [](int percent, double leastKbits, double longestDelayMs) {
        const std::string name = "channel.loss" + std::to_string(percent);
        bench::report(name + ".throughput", throughputKbits(percent), "kbit/s", bench::atLeast(leastKbits));
        bench::report(name + ".delay_p99", bench::percentile(deliveryDelays(percent), 0.99), "ms",
                      bench::atMost(longestDelayMs));
    };
    reportLoss(1, 8500, 55);
    reportLoss(5, 8000, 120);
    reportLoss(20, 6500, 560);
    reportOutage(16, 400);
    reportOutage(80, 300);
    reportOutage(1600, 2700);
    bench::report("channel.cpu_per_message", microsecondsPerMessage(), "us");
    return bench::exitCode();
}
