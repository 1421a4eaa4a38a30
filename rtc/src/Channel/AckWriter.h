#pragma once

#include "rtc/src/Channel/ChannelPacket.h"

#include <deque>

namespace Common::channel {

/// Remembers which of the peer's packets have arrived and how much of that the peer is known to have heard, and
/// makes the acknowledgement fields of our packets from the difference.
class AckWriter {
public:
    /// `first` is the packet at which the receive side synchronised.
    AckWriter(Seqno first, Ticks now);

    /// A packet that came over the wire; rebuilt ones are not acknowledged.
    void onArrival(const ChannelPacket& packet, Ticks now);
    Seqno highest() const { return _highest; }
    Ticks highestArrival() const { return _highestArrival; }

    bool hasUnacknowledged() const { return _unacknowledged > 0; }
    /// Nothing has come along to carry the acknowledgement, so it needs a packet of its own.
    bool isAckDue(Ticks now) const;

    /// The fields for our packet `carrier`. The mask is valid until the next call.
    AckFields write(Seqno carrier, Seqno delivered, int longestMask);
    /// The peer has got our packet `carrier`, so later masks need not repeat what it said.
    void onCarrierAcked(Seqno carrier);
    /// Our packets so far will never be acknowledged.
    void forgetCarriers() { _carriers.clear(); }

private:
    struct Carrier {
        Seqno seqno;
        Seqno highest;
    };

    uint8_t& byteOf(int seqno) { return _bitmap[(seqno >> 3) & (_bitmap.size() - 1)]; }
    void reopenFrom(Seqno seqno);
    void writeMask(AckFields& ack, int longest);

    std::array<uint8_t, 2048> _bitmap{};
    Seqno _highest;
    Ticks _highestArrival;
    Seqno _advertised;
    Seqno _confirmed; ///< the peer knows of every arrival up to here
    bool _needsFullMask = false;
    int _unacknowledged = 0;
    Ticks _unacknowledgedSince = 0;
    std::deque<Carrier> _carriers;
    std::array<uint8_t, MaxMaskSize> _mask{};
};

} // namespace Common::channel
