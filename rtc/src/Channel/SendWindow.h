#pragma once

#include "rtc/src/Channel/ChannelPacket.h"
#include "rtc/src/Channel/PathState.h"
#include "rtc/src/Channel/SeqWindow.h"

#include <deque>
#include <vector>

namespace Common::channel {

struct SentPacket : ChannelPacket {
    enum class Arrival : uint8_t {
        Unknown,
        Inferred, ///< the peer has it from a repeat, can rebuild it from parity, or has delivered it
        Acknowledged,
    };

    Arrival arrival = Arrival::Unknown;
    Ticks sentAt = 0;
    Ticks handedOverAt = 0; ///< when the owner gave us its data; repeats inherit it
    int pace = 0;
    std::optional<Seqno> p; ///< the P packet of the group that it is in or protects

    // Of a data packet:
    bool hasUserBytes = false;
    int completedBytes = 0;

    // Of a repeat:
    int resendCount = 0;
    Seqno repeated = 0; ///< the packet that its reference names
    Seqno root = 0;     ///< the data packet that it stands for

    bool hasArrived() const { return arrival != Arrival::Unknown; }
    /// The peer acknowledges one with nothing but acknowledgements only when it next has a reason to send, which may be
    /// minutes later.
    bool isBareAck() const { return type == MSG_TYPE_ACK && body.empty(); }
    bool mayNeedRepeat() const { return type <= MSG_TYPE_RESEND && !hasArrived(); }
};

/// The packets of one send incarnation and what the peer's acknowledgements have told us about them.
class SendWindow {
public:
    SendWindow(Mode mode, Seqno first, PathState& path, Ticks now);

    Seqno next() const { return _next; }
    /// `packet.seqno` must be next().
    SentPacket& add(SentPacket&& packet);
    SentPacket* find(Seqno seqno) { return _packets.find(seqno); }
    /// For a packet that must be there. If it is not, that is reported, and an empty one that has arrived stands in.
    SentPacket& at(Seqno seqno);
    /// Lets go of confirmed packets before `scanned`, but for the last `kept`.
    void release(Seqno scanned, int kept);

    enum class AckResult {
        Ignored,
        Taken,
        Disagreement, ///< the peer has not delivered what it must have: the incarnation is lost
    };
    /// `arrivedAt` is when the highest acknowledged packet reached the peer, as well as we know.
    AckResult onAck(const AckFields& ack, uint16_t arrivedAt, Ticks now);

    /// The peer has our MSG_TYPE_DATA.
    bool isPeerSynchronised() const { return _peerSynchronised; }
    /// Numbers used since the last confirmed data packet, and since the highest acknowledged packet.
    int unconfirmed() const { return dlta_ushort(_next, _confirmed); }
    int unacknowledged() const { return dlta_ushort(_next, _highestAcked); }
    bool isBeyondAcknowledged(Seqno seqno) const { return isAfter(seqno, _highestAcked); }
    /// Whether later packets have been acknowledged for so long that reordering no longer explains this one's absence.
    bool isOvertaken(const SentPacket& packet, Ticks now) const;

    long long completedBytes() const { return _completedBytes; }
    /// From hand-over to confirmation, of the slowest packet of the last completed message.
    int dataDelay() const { return static_cast<int>(_dataDelay); }
    /// For how long data has been waiting with no news from the peer, as of the last updateAckDelay().
    int ackDelay() const { return static_cast<int>(_ackDelay); }
    void updateAckDelay(Ticks now);

private:
    void acknowledgeMask(const AckFields& ack, Seqno previousHighest, Ticks now);
    void acknowledge(Seqno seqno, Ticks now);
    /// Whether the time until its acknowledgement is that of the path.
    bool tellsOfPath(const SentPacket& packet, Ticks now) const;
    void markArrived(SentPacket& arrived);
    SentPacket* findRecoverable(const SentPacket& packet);
    bool confirmDelivered(Seqno delivered, Ticks now);

    Mode _mode;
    PathState& _path;
    SeqWindow<SentPacket> _packets;
    SentPacket _standIn;
    Seqno _next;
    bool _peerSynchronised = false;
    std::vector<SentPacket*> _proven;

    Seqno _highestAcked;
    Ticks _highestAckedSentAt;
    Ticks _highestAckedAt;

    std::deque<Seqno> _unconfirmedData;
    Seqno _confirmed;     ///< the last data packet that the peer must have delivered
    Seqno _peerDelivered; ///< the last one that it says it has
    bool _hasConfirmedUserBytes = false;
    long long _completedBytes = 0;
    Ticks _longestWait = 0; ///< since the last completed message
    Ticks _dataDelay = 0;
    Ticks _ackDelay = 0;
};

} // namespace Common::channel
