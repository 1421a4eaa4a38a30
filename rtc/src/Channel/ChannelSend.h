#pragma once

#include "rtc/src/Channel/PacketWriter.h"

namespace Common::channel {

/// One incarnation of the send side. It decides what goes out when: repeats of what is lost first, then new data,
/// then parity, then (in realtime mode) early repeats and padding. A send reset replaces it with a new one.
class ChannelSend {
public:
    ChannelSend(const ChannelContext& context, ChannelRecv& recv, Seqno first);
    ChannelSend(const ChannelSend&) = delete;
    ChannelSend& operator=(const ChannelSend&) = delete;

    void setOptions(bool sendsParity, Ticks aggregationDelay);

    /// Takes the acknowledgement fields of an arrived packet. False when this incarnation can't go on.
    [[nodiscard]] bool onAck(const AckFields& ack, Ticks arrivedAt);
    bool hasSentData() const { return _writer.startTime().has_value(); }
    /// Early reset packets are answers to an earlier incarnation, or to packets that overtook the first one.
    bool obeysReset() const;

    enum class Pump {
        Done,    ///< nothing more may be sent now
        More,    ///< stopped to let the receive side have its turn
        Restart, ///< this incarnation can't go on
    };
    Pump pump();
    void sendAck() { _writer.sendControl(); }

    const SendWindow& window() const { return _window; }
    const PathState& path() const { return _path; }
    PathState& path() { return _path; }

private:
    bool hasRunFor(Ticks time) const;
    bool endsPass(int sent) const;
    Ticks lossTime() const;
    Ticks resendTime() const;

    int resendLost();
    bool resend(const SentPacket& packet, PacketWriter::Traffic traffic);
    void backOff();
    void accountLoss();
    int sendNewData();
    std::optional<ChannelFrag::Body> nextBody();
    int sendExtras();
    const SentPacket* findEarlyRepeat();
    void moveResendScan(Seqno seqno);

    const ChannelContext& _context;
    ChannelRecv& _recv;
    PathState _path;
    SendWindow _window;
    PacketWriter _writer;
    ChannelFrag _frag;

    Seqno _resendScan; ///< the next packet to be judged arrived or lost
    Seqno _lossScan;   ///< the next packet to be counted by the loss estimator
    int _resendsUnanswered = 0;
    Ticks _resendsSince = 0;
    long long _reportedBytes = 0;
};

} // namespace Common::channel
