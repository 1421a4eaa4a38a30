#include "rtc/src/Channel/AckWriter.h"

namespace Common::channel {
namespace {

constexpr int MaxUnacknowledged = 4;
constexpr Ticks AckDelay = 10;
/// The bitmap is a ring; it is wiped this far ahead of the highest packet.
constexpr int WipedAhead = 4096;

} // namespace

AckWriter::AckWriter(Seqno first, Ticks now)
    : _highest(first - 1), _highestArrival(now), _advertised(_highest), _confirmed(_highest) {}

void AckWriter::onArrival(const ChannelPacket& packet, Ticks now) {
    const Seqno seqno = packet.seqno;
    if (const int ahead = dlta_ushort(seqno, _highest); ahead > 0) {
        const int end = (_highest + ahead + WipedAhead) & ~7;
        for (int wiped = (_highest + WipedAhead) & ~7; wiped < end; wiped += 8)
            byteOf(wiped) = 0;
        _highest = seqno;
        _highestArrival = now;
    }
    byteOf(seqno) |= 1 << (seqno & 7);
    if (!isAfter(seqno, _advertised))
        reopenFrom(seqno);
    if (packet.type != MSG_TYPE_ACK && _unacknowledged++ == 0)
        _unacknowledgedSince = now;
}

// The packet fills a hole that we have already reported, so what we said about it no longer counts as heard.
void AckWriter::reopenFrom(Seqno seqno) {
    const Seqno before = seqno - 1;
    _needsFullMask = true;
    if (isAfter(_confirmed, before))
        _confirmed = before;
    for (auto carrier = _carriers.rbegin(); carrier != _carriers.rend() && isAfter(carrier->highest, before); ++carrier)
        carrier->highest = before;
}

bool AckWriter::isAckDue(Ticks now) const {
    return _unacknowledged > MaxUnacknowledged || (_unacknowledged > 0 && now - _unacknowledgedSince >= AckDelay);
}

AckFields AckWriter::write(Seqno carrier, Seqno delivered, int longestMask) {
    _carriers.push_back({carrier, _highest});
    _advertised = _highest;
    _unacknowledged = 0;
    AckFields ack;
    ack.echoTime = static_cast<uint16_t>(_highestArrival);
    ack.highest = _highest;
    ack.delivered = delivered;
    if (dlta_ushort(_highest, _confirmed) > 1)
        writeMask(ack, longestMask);
    return ack;
}

void AckWriter::writeMask(AckFields& ack, int longest) {
    int from = (_confirmed + 1) & ~7;
    const int last = _confirmed + dlta_ushort(_highest, _confirmed) - 1;
    ack.fullBeforeMask = !_needsFullMask && byteOf(from) == 0xFF;
    _needsFullMask = false;

    const uint8_t implied = ack.fullBeforeMask ? 0xFF : 0x00;
    while (from <= last && byteOf(from) == implied)
        from += 8;
    if (const int earliest = (last & ~7) - 8 * (longest - 1); from < earliest) {
        from = earliest;
        ack.fullBeforeMask = false;
    }
    size_t size = 0;
    for (; from <= last; from += 8)
        _mask[size++] = byteOf(from);
    ack.mask = Bytes(_mask).first(size);
}

void AckWriter::onCarrierAcked(Seqno carrier) {
    for (; !_carriers.empty() && !isAfter(_carriers.front().seqno, carrier); _carriers.pop_front()) {
        const Carrier& front = _carriers.front();
        if (front.seqno == carrier && isAfter(front.highest, _confirmed))
            _confirmed = front.highest;
    }
}

} // namespace Common::channel
