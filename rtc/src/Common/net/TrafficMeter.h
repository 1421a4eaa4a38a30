#pragma once

#include "Common/Time.h"

#include <atomic>
#include <mutex>

namespace Common {

/// Counts the packets of one direction. Any thread may use it, and counting takes no lock.
class TrafficMeter {
public:
    /// What Ethernet, IP and the transport put in front of a packet.
    static constexpr int UdpHeaders = 42;
    static constexpr int TcpHeaders = 54;

    void count(int wireBytes) {
        _bytes.total.fetch_add(wireBytes, std::memory_order_relaxed);
        _packets.total.fetch_add(1, std::memory_order_relaxed);
    }
    long long totalBytes() const { return _bytes.total; }
    long long totalPackets() const { return _packets.total; }

    /// Brings the rates up to date with what was counted.
    void update();
    double kbps();
    long long packetsPerSecond();

private:
    struct Counter {
        void update();

        std::atomic<long long> total = 0;
        long long rated = 0; ///< the part of the total that `rate` has seen
        RateCounter rate;
    };

    std::mutex _mutex;
    Counter _bytes;
    Counter _packets;
};

} // namespace Common
