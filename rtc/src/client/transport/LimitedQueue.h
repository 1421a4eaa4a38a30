#pragma once

#include "rtc/src/client/base/VyxTypes.h"

#include <deque>
#include <random>

namespace vyx {

/// Imitates a bad network: it delays, jitters, reorders, loses and rate-limits datagrams. It is given the time, in
/// milliseconds, and has no lock.
class LimitedQueue {
public:
    struct Datagram {
        std::string to;
        rtc::Bytes data;
    };

    explicit LimitedQueue(unsigned seed = 1) : _random(seed) {}

    void setLimits(const VyxNetworkLimits& limits);
    /// False while there is nothing to imitate.
    bool hasLimits() const;

    /// When the queue is full, its oldest datagram makes room.
    void enqueue(Datagram datagram, int64_t now);
    /// The next datagram that is due and isn't lost.
    std::optional<Datagram> takeDue(int64_t now);
    /// When it is worth asking again; never for an empty queue.
    std::optional<int64_t> nextDue() const;

private:
    struct Queued {
        Datagram datagram;
        int64_t due = 0;
    };

    struct Delivery {
        int64_t time = 0;
        int64_t bytes = 0;
    };

    int randomBelow(int bound) { return int(_random() % bound); }
    int jitterOffset();
    /// Both give the time at which the datagram is due in the end.
    int64_t insertInOrder(Queued queued);
    int64_t insertReordered(Queued queued, int64_t now);
    bool isRateUsedUp() const { return _limits.rate >= 8 && _windowBytes >= _limits.rate / 8; }

    VyxNetworkLimits _limits;
    std::minstd_rand _random;
    /// Its sign decides whether the next datagram is early or late.
    float _jitterAverage = 0;
    std::deque<Queued> _queue;
    /// The deliveries of the last second.
    std::deque<Delivery> _window;
    int64_t _windowBytes = 0;
};

} // namespace vyx
