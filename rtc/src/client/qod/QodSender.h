#pragma once

#include "rtc/src/client/qod/BitrateStats.h"
#include "rtc/src/client/qod/SendHistory.h"
#include "rtc/src/client/qod/UploadProber.h"

namespace rtc::qod {

/// Makes and counts every QOD packet of a session: media, retransmissions, probes and keepalives. It gives the packets
/// to its caller, who sends them.
class QodSender {
public:
    using Packets = std::vector<Bytes>;

    SendHistory history;
    UploadProber prober;
    /// The budget of retransmissions and probes.
    uint32_t targetBps = 150'000;

    /// Fills in the header's time and sequence number. The packet is written into `buffer`.
    ByteSpan media(QodHeader header, ByteSpan payload, Now now, PacketBuffer& buffer);
    /// Repeats those of the packets that are still known, fit the budget and were not repeated within a round trip.
    void retransmit(std::span<const uint16_t> missing, Ms roundTrip, Ms now, Packets& out);
    /// `fractionLost` is what the peer reports, in 255ths; room is left for repairing that.
    void probe(uint16_t selfIndex, uint8_t fractionLost, Now now, Packets& out);
    void keepAlive(uint16_t selfIndex, Now now, Packets& out);

    uint16_t newestSeq() const { return _seq; }
    Counters counters() const { return _sent; }
    uint32_t rate(Ms now) { return _sentAll.Rate(now); }

private:
    void count(size_t payloadLength, Ms now);
    void append(ByteSpan datagram, Ms now, Packets& out);

    uint16_t _seq = 0;
    Counters _sent;
    BitrateStats _sentAll;
    /// Without probes and keepalives.
    BitrateStats _sentMedia;
    std::optional<Ms> _lastKeepalive;
};

} // namespace rtc::qod
