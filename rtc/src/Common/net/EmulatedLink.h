#pragma once

#include <atomic>
#include <chrono>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <vector>

namespace Common {

/// One direction of a bad network: datagrams queue for a limited bandwidth, and are then lost or delayed.
/// Any thread may use it.
class EmulatedLink {
public:
    struct Settings {
        int delay = 0;   ///< ms
        int jitter = 0;  ///< ms; each datagram is delayed by a further 0 to jitter - 1
        int loss = 0;    ///< per mille
        int bwKbps = 0;  ///< 0: unlimited
        int bufTime = 0; ///< ms at that bandwidth that may queue
    };
    /// What happens to a datagram at the far end. It runs with no lock held, and never two at a time.
    using Arrival = std::function<void()>;

    /// Datagrams on their way keep their due times.
    void set(int Settings::*setting, int value);
    /// While it isn't, datagrams need not come here.
    bool active() const { return _active; }

    /// Takes a datagram; false when the queue is full. A loss is silent.
    bool carry(int size, Arrival arrival);
    /// Lets the datagrams arrive whose time has come.
    void schedule();
    /// Drops the datagrams on their way, and refuses later ones.
    void close();

private:
    using Time = std::chrono::milliseconds;
    struct Packet {
        int size;
        Arrival arrival;
    };

    // All of these need the lock.
    bool enqueue(Packet& packet, Time now);
    bool linkBusy(Time now) const;
    void advanceQueue(Time now);
    void transmit(Packet& packet, Time now);
    void releaseDue(std::unique_lock<std::mutex>& lock, Time now);

    std::atomic<bool> _active = false;

    std::mutex _mutex;
    Settings _settings;
    std::chrono::microseconds _linkFree{0}; ///< when the last transmission ends
    std::deque<Packet> _bufPackets;         ///< wait for the link
    long long _queuedBytes = 0;
    std::multimap<Time, Arrival> _waitPackets; ///< by due time
    std::vector<Arrival> _lostPackets;         ///< what they hold must not be released under the lock
    bool _releasing = false;
    bool _closed = false;
};

} // namespace Common
