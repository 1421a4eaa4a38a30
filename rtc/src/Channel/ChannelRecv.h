#pragma once

#include "rtc/src/Channel/AckWriter.h"
#include "rtc/src/Channel/ChannelContext.h"
#include "rtc/src/Channel/ChannelDefrag.h"
#include "rtc/src/Channel/RecvWindow.h"

namespace Common::channel {

/// The receive side. It follows one incarnation of the peer's send side at a time, from that one's MSG_TYPE_DATA
/// until another begins or a packet makes no sense. Packets it can't place are answered with a reset packet.
class ChannelRecv {
public:
    explicit ChannelRecv(const ChannelContext& context) : _context(context) {}

    void process(ChannelPacket packet);
    /// Lets go of packets that are no longer needed.
    void release();
    void clear() { _peer.reset(); }

    bool hasUnacknowledged() const { return _peer && _peer->acks.hasUnacknowledged(); }
    bool isAckDue() const { return _peer && _peer->acks.isAckDue(_context.now); }

    /// For the send side; see AckWriter.
    AckFields writeAck(Seqno carrier, int longestMask);
    void onCarrierAcked(Seqno carrier);
    void forgetCarriers();

private:
    struct Incarnation {
        Incarnation(Seqno first, Ticks now) : first(first), since(now), acks(first, now), window(first) {}

        Seqno first;
        Ticks since;
        AckWriter acks;
        RecvWindow window;
        ChannelDefrag defrag;
    };

    void synchronise(Seqno first);
    bool deliverInOrder();
    bool deliver(const ChannelPacket& packet);

    const ChannelContext& _context;
    std::optional<Incarnation> _peer;
    std::vector<const ChannelPacket*> _inOrder;
};

} // namespace Common::channel
