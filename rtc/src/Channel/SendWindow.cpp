#include "rtc/src/Channel/SendWindow.h"

#include "Common/Log.h"
#include "rtc/src/Channel/ChannelFec.h"

#include <algorithm>

namespace Common::channel {
namespace {

int span(Ticks from, Ticks to) {
    return std::max(0, static_cast<int32_t>(to - from));
}

} // namespace

SendWindow::SendWindow(Mode mode, Seqno first, PathState& path, Ticks now)
    : _mode(mode), _path(path), _packets(first), _next(first), _highestAcked(first - 1), _highestAckedSentAt(now),
      _highestAckedAt(now), _confirmed(first - 1), _peerDelivered(first - 1) {}

SentPacket& SendWindow::add(SentPacket&& packet) {
    if (packet.isData())
        _unconfirmedData.push_back(_next);
    return _packets.put(_next++, std::move(packet));
}

SentPacket& SendWindow::at(Seqno seqno) {
    if (SentPacket* packet = find(seqno))
        return *packet;
    assertPrint("pkt");
    _standIn.seqno = seqno;
    _standIn.arrival = SentPacket::Arrival::Acknowledged;
    return _standIn;
}

void SendWindow::release(Seqno scanned, int kept) {
    const Seqno limit = isAfter(scanned, _confirmed) ? _confirmed : scanned;
    while (dlta_ushort(limit, _packets.first()) > kept)
        _packets.dropFirst();
}

SendWindow::AckResult SendWindow::onAck(const AckFields& ack, uint16_t arrivedAt, Ticks now) {
    updateAckDelay(now);
    _path.outage.onHeard(now);
    // Blank fields come from a peer that knows nothing of us, and must not pass for news of our packet 0.
    const SentPacket* highest = find(ack.highest);
    if (!highest || ack.isBlank() || isAfter(_highestAcked, ack.highest))
        return AckResult::Ignored;

    const Seqno previousHighest = _highestAcked;
    if (ack.highest != previousHighest) {
        if (_mode == Mode::Realtime || tellsOfPath(*highest, now))
            _path.delay.add(highest->sentAt, highest->pace, arrivedAt, now);
        _highestAcked = ack.highest;
        _highestAckedSentAt = highest->sentAt;
        _highestAckedAt = now;
    }
    acknowledgeMask(ack, previousHighest, now);
    acknowledge(ack.highest, now);
    return !_peerSynchronised || confirmDelivered(ack.delivered, now) ? AckResult::Taken : AckResult::Disagreement;
}

void SendWindow::acknowledgeMask(const AckFields& ack, Seqno previousHighest, Ticks now) {
    const int size = static_cast<int>(ack.mask.size());
    const Seqno first = size == 0 ? ack.highest : ((ack.highest - 1) & ~7) - 8 * (size - 1);
    if (ack.fullBeforeMask)
        for (Seqno seqno = previousHighest + 1; isAfter(first, seqno); ++seqno)
            acknowledge(seqno, now);
    for (int bit = 0, bits = dlta_ushort(ack.highest, first); bit < bits; ++bit)
        if (ack.mask[bit >> 3] >> (bit & 7) & 1)
            acknowledge(first + bit, now);
}

void SendWindow::acknowledge(Seqno seqno, Ticks now) {
    SentPacket* packet = find(seqno);
    if (!packet || packet->arrival == SentPacket::Arrival::Acknowledged)
        return;
    markArrived(*packet);
    packet->arrival = SentPacket::Arrival::Acknowledged;
    const int roundTripMs = span(packet->sentAt, now);
    if (tellsOfPath(*packet, now)) {
        _path.reorderSpread.add(span(packet->sentAt, _highestAckedSentAt), now);
        _path.rto.add(roundTripMs, now);
    }
    if (!packet->isBareAck())
        _path.outage.addRoundTrip(roundTripMs);
}

bool SendWindow::tellsOfPath(const SentPacket& packet, Ticks now) const {
    return !packet.isBareAck() && !_path.outage.hasTouched(packet.sentAt, now);
}

void SendWindow::markArrived(SentPacket& arrived) {
    // One arrival can prove another, and that one a third, across any number of groups.
    for (_proven.push_back(&arrived); !_proven.empty();) {
        SentPacket* packet = _proven.back();
        _proven.pop_back();
        if (!packet || packet->hasArrived())
            continue;
        packet->arrival = SentPacket::Arrival::Inferred;
        _peerSynchronised |= packet->type == MSG_TYPE_DATA;
        _proven.push_back(findRecoverable(*packet));
        if (packet->type == MSG_TYPE_RESEND)
            _proven.push_back(find(packet->repeated));
    }
}

// The first packet of this one's group that the peer can now rebuild, by the rules of RecvWindow::recover.
SentPacket* SendWindow::findRecoverable(const SentPacket& packet) {
    const SentPacket* p = packet.p ? find(*packet.p) : nullptr;
    if (!p || !p->hasArrived())
        return nullptr;
    const int groupSize = ParityHead::of(*p)->groupSize;
    const SentPacket* q = groupSize > MaxGroupSizeWithoutQ ? find(p->seqno + 1) : nullptr;
    int recoverable = q && q->hasArrived() ? 2 : 1;

    SentPacket* firstMissing = nullptr;
    for (Seqno seqno = p->seqno - groupSize; seqno != p->seqno; ++seqno) {
        SentPacket* member = find(seqno);
        if (!member || (!member->hasArrived() && recoverable-- == 0))
            return nullptr;
        if (!member->hasArrived() && !firstMissing)
            firstMissing = member;
    }
    return firstMissing;
}

bool SendWindow::confirmDelivered(Seqno delivered, Ticks now) {
    for (; !_unconfirmedData.empty(); _unconfirmedData.pop_front()) {
        SentPacket& packet = at(_unconfirmedData.front());
        if (!packet.hasArrived() && isAfter(packet.seqno, delivered))
            break;
        markArrived(packet);
        _confirmed = packet.seqno;
        _hasConfirmedUserBytes |= packet.hasUserBytes;
        _longestWait = std::max(_longestWait, now - packet.handedOverAt);
        if (packet.completedBytes > 0) {
            _dataDelay = std::exchange(_longestWait, 0);
            _completedBytes += packet.completedBytes;
        }
    }
    if (isAfter(delivered, _peerDelivered))
        _peerDelivered = delivered;
    return !_hasConfirmedUserBytes || _confirmed == _peerDelivered;
}

bool SendWindow::isOvertaken(const SentPacket& packet, Ticks now) const {
    return isAfter(_highestAcked, packet.seqno) &&
           (now - _highestAckedAt) + (_highestAckedSentAt - packet.sentAt) >= Ticks(_path.reorderSpread.value());
}

void SendWindow::updateAckDelay(Ticks now) {
    _ackDelay = 0;
    if (!_unconfirmedData.empty()) {
        _longestWait = std::max(_longestWait, now - at(_unconfirmedData.front()).handedOverAt);
        _ackDelay = std::min(_longestWait, now - _highestAckedAt);
    }
    if (_mode == Mode::Reliable && _path.outage.watch(ackDelay(), now))
        _path.rto.undoBackOff();
}

} // namespace Common::channel
