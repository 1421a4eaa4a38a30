#pragma once

#include "rtc/src/Channel/ChannelFrag.h"
#include "rtc/src/Channel/ChannelRecv.h"
#include "rtc/src/Channel/SendWindow.h"

namespace Common::channel {

/// The one way out for the packets of a send incarnation: numbers them, chains the data packets, adds the
/// acknowledgement fields, books them with the pacer, and follows them with parity. When to send is not its business.
class PacketWriter {
public:
    /// Probe traffic only fills spare room, and does not count as overhead.
    enum class Traffic { Needed, Probe };

    PacketWriter(const ChannelContext& context, ChannelRecv& recv, SendWindow& window, PathState& path);

    void sendData(const ChannelFrag::Body& body);
    /// A packet with nothing but the acknowledgement fields. After many of them, and as the first packet of all, it is
    /// an empty data packet, which the peer must acknowledge: that keeps both windows moving.
    void sendControl();
    void sendPadding(int size);
    void sendRepeat(const SentPacket& packet, Traffic traffic);

    void setSendsParity(bool sendsParity) { _sendsParity = sendsParity; }
    /// Packets before `seqno` are settled and need no parity.
    void skipParityBefore(Seqno seqno);
    /// Protects a group that is not full yet, if it is worth it.
    void sendIdleParity();

    /// When the MSG_TYPE_DATA went out.
    std::optional<Ticks> startTime() const { return _startTime; }
    Ticks lastSendTime() const { return _lastSendTime; }

private:
    int packetsSinceData() const { return dlta_ushort(_window.next(), _previousData) - 1; }
    SentPacket newPacket(MsgType type) const;
    void send(SentPacket&& packet, Traffic traffic, Bytes head, Stream rest);
    void write(SentPacket&& packet, Traffic traffic, Bytes head, Stream rest);
    int openGroupSize();
    bool groupHasWaited();
    void sendParity(int groupSize);

    const ChannelContext& _context;
    ChannelRecv& _recv;
    SendWindow& _window;
    PathState& _path;
    std::optional<Ticks> _startTime;
    Ticks _lastSendTime;
    Seqno _previousData;
    Seqno _groupStart;
    bool _sendsParity = true;
};

} // namespace Common::channel
