#pragma once

#include "rtc/src/Channel/ChannelFec.h"
#include "rtc/src/Channel/SeqWindow.h"

#include <vector>

namespace Common::channel {

/// The packets of one incarnation of the peer: those that arrived, those found inside repeats and those rebuilt from
/// parity. Operations that return false have met a contradiction; the window is then of no more use.
class RecvWindow {
public:
    explicit RecvWindow(Seqno first) : _packets(first), _delivered(first - 1), _scanned(first - 1) {}

    /// Whether a packet with this number can belong to this incarnation.
    bool spans(Seqno seqno) const;
    /// Whether it is so old that it has been let go.
    bool isReleased(Seqno seqno) const { return isAfter(_packets.first(), seqno); }
    /// The last data packet that takeInOrder() has handed out.
    Seqno delivered() const { return _delivered; }

    /// Stores a packet, unless it is a duplicate, and all that it helps to rebuild. None lies behind `highest`.
    [[nodiscard]] bool insert(ChannelPacket packet, Seqno highest);
    /// Appends the data packets that are now in order. They form a chain, so other packets that are lost hold nothing
    /// up.
    [[nodiscard]] bool takeInOrder(Seqno highest, std::vector<const ChannelPacket*>& packets);
    /// Lets go of the delivered packets but for the last `kept`.
    void release(int kept);

private:
    bool store(ChannelPacket&& arrived, Seqno highest);
    bool unwrap(const ChannelPacket& repeat);
    bool fitsNeighbours(const ChannelPacket& parity) const;
    const ChannelPacket* findP(const ChannelPacket& packet, Seqno highest) const;
    bool recover(const ChannelPacket& p);

    SeqWindow<ChannelPacket> _packets;
    Seqno _delivered;
    Seqno _scanned; ///< nothing up to here is waited for
    /// Found but not yet stored. A list in place of recursion: one datagram can nest hundreds of repeats.
    std::vector<ChannelPacket> _rebuilt;
};

} // namespace Common::channel
