#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>

namespace qivmme::audio {

/// The transit times of the packets of the last 14 s. A transit time is a packet's arrival less its time stamp, so
/// only the differences between them mean something. All times are in samples.
class TransitWindow {
public:
    void add(int64_t transit, int64_t now, bool inOrder);
    void clear() {
        _packets.clear();
        _firstRecent = 0;
    }

    bool empty() const { return _packets.empty(); }
    // These need a packet.
    int64_t latest() const { return _packets.back().transit; }
    // Of the last few seconds, which is how long a burst of jitter is paid for.
    int64_t quickest() const { return _quickest; }
    int64_t slowest() const { return _slowest; }
    int64_t secondSlowest() const { return _secondSlowest; }
    /// None of them was overtaken, or a copy of a lost one.
    bool allInOrder() const { return _allInOrder; }
    /// The slowest, but for the few of a longer time that are not worth the delay of all others.
    int64_t slowestWaitedFor() const { return _slowestWaitedFor; }

private:
    struct Packet {
        int64_t transit;
        int64_t arrival;
        bool inOrder;
    };

    std::deque<Packet> _packets;
    /// From here on they are recent.
    size_t _firstRecent = 0;
    int64_t _quickest = 0;
    int64_t _slowest = 0;
    int64_t _secondSlowest = 0;
    int64_t _slowestWaitedFor = 0;
    bool _allInOrder = true;
};

} // namespace qivmme::audio
