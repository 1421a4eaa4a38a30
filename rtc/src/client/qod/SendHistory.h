#pragma once

#include "rtc/src/client/qod/QodTypes.h"

namespace rtc::qod {

/// The newest packets that were sent, for retransmissions and for probing.
class SendHistory {
public:
    struct Packet {
        uint16_t seq = 0;
        Ms sendTime = 0;
        std::optional<Ms> resendTime;
        /// Empty in a slot that has not been used.
        Bytes datagram;
    };

    /// How many packets it keeps; none at first.
    void setSize(size_t slotCount);

    /// The sequence numbers must follow each other. All memory is taken with the first packet, since a room may have a
    /// thousand sessions of which few ever send.
    void Store(uint16_t seq, ByteSpan datagram, Ms now);
    Packet* Find(uint16_t seq);
    /// At most 100 packets of the last 100 ms, the newest first. They are valid until the next `Store`.
    std::vector<ByteSpan> CollectRecent(Ms now) const;

private:
    size_t indexOf(size_t age) const { return (_newest + _slots.size() - age) % _slots.size(); }

    size_t _slotCount = 0;
    std::vector<Packet> _slots;
    size_t _newest = 0;
};

} // namespace rtc::qod
