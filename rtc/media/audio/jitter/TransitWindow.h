#pragma once

#include <cstdint>
#include <deque>

namespace qivmme::audio {

/// The transit times of the last few seconds' packets. A transit time is a packet's arrival less its time stamp, so
/// only the differences between them mean something. All times are in samples.
class TransitWindow {
public:
    void add(int64_t transit, int64_t now, bool inOrder);
    void clear() { _packets.clear(); }

    bool empty() const { return _packets.empty(); }
    // These need a packet.
    int64_t latest() const { return _packets.back().transit; }
    int64_t quickest() const { return _quickest; }
    int64_t slowest() const { return _slowest; }
    /// The slowest but for the few that are not worth the delay of all others.
    int64_t slowestWaitedFor() const { return _slowestWaitedFor; }
    /// None of them was overtaken, or a copy of a lost one.
    bool allInOrder() const { return _allInOrder; }

private:
    struct Packet {
        int64_t transit;
        int64_t arrival;
        bool inOrder;
    };

    std::deque<Packet> _packets;
    int64_t _quickest = 0;
    int64_t _slowest = 0;
    int64_t _slowestWaitedFor = 0;
    bool _allInOrder = true;
};

} // namespace qivmme::audio
