#pragma once

#include "Common/Stream.h"

#include <deque>

namespace Common {

/// A queue of packets that wait to be sent or confirmed, with the total of their bytes. Its owner locks it.
class NetPacketArray {
public:
    struct Packet {
        Stream data;    ///< shares the bytes of the stream that was appended
        unsigned ticks; ///< when it was queued
        bool goesOn;    ///< the next packet continues it
    };

    void append(const Stream& data, unsigned ticks, bool goesOn = false);
    /// Moves all packets of `other`, in their order, in front of these.
    void prependAll(NetPacketArray& other);

    /// The oldest packet; there must be one.
    const Packet& front() const { return _entityPkts.front(); }
    Packet popFront();
    /// Takes `size` bytes off the front; a packet that is only partly used keeps its rest.
    void commitSize(unsigned size);
    void clear();

    bool empty() const { return _entityPkts.empty(); }
    unsigned totalSize() const { return _totalSize; }
    auto begin() const { return _entityPkts.begin(); }
    auto end() const { return _entityPkts.end(); }

private:
    std::deque<Packet> _entityPkts;
    unsigned _totalSize = 0;
};

} // namespace Common
