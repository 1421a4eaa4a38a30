#include "rtc/src/Channel/RecvWindow.h"

#include <algorithm>

namespace Common::channel {
namespace {

constexpr int MaxBehind = 2047;

Seqno previousData(const ChannelPacket& packet) {
    return packet.gap == LongGap ? fromWord(packet.body.bytes()) : packet.seqno - packet.gap - 1;
}

} // namespace

bool RecvWindow::spans(Seqno seqno) const {
    const int ahead = dlta_ushort(seqno, _delivered);
    return ahead >= -MaxBehind && ahead < MaxOutstanding;
}

void RecvWindow::release(int kept) {
    while (dlta_ushort(_delivered, _packets.first()) >= kept)
        _packets.dropFirst();
}

bool RecvWindow::insert(ChannelPacket packet, Seqno highest) {
    while (store(std::move(packet), highest)) {
        if (_rebuilt.empty())
            return true;
        packet = std::move(_rebuilt.back());
        _rebuilt.pop_back();
    }
    return false;
}

bool RecvWindow::store(ChannelPacket&& arrived, Seqno highest) {
    if (isReleased(arrived.seqno) || _packets.find(arrived.seqno))
        return true;
    const ChannelPacket& packet = _packets.put(arrived.seqno, std::move(arrived));
    if (packet.isData() && packet.gap == LongGap && packet.body.size() < WordSize)
        return false;
    if (packet.isParity() && !fitsNeighbours(packet))
        return false;
    if (packet.type == MSG_TYPE_RESEND && !unwrap(packet))
        return false;
    const ChannelPacket* p = findP(packet, highest);
    return !p || recover(*p);
}

bool RecvWindow::unwrap(const ChannelPacket& repeat) {
    const auto reference = Reference::read(repeat.body.bytes());
    if (!reference)
        return false;
    _rebuilt.push_back(
        {static_cast<Seqno>(repeat.seqno - reference->distance), reference->type, repeat.gap, repeat.body});
    _rebuilt.back().body.cutHead(WordSize);
    return true;
}

// Only its own Q may be the parity packet behind a P, and only its own P may stand before a Q.
bool RecvWindow::fitsNeighbours(const ChannelPacket& parity) const {
    const auto head = ParityHead::of(parity);
    if (!head)
        return false;
    const ChannelPacket* partner = _packets.find(parity.seqno + (head->isQ ? -1 : 1));
    if (partner && (head->isQ || partner->isParity()) &&
        ParityHead::of(*partner) != ParityHead{!head->isQ, head->groupSize})
        return false;

    const Seqno end = parity.seqno - (head->isQ ? 1 : 0);
    const Seqno first = end - head->groupSize;
    if (isReleased(first))
        return true;
    for (Seqno seqno = first; seqno != end; ++seqno)
        if (const ChannelPacket* member = _packets.find(seqno); member && member->isParity())
            return false;
    return true;
}

// Groups don't overlap, so a packet's P is the first parity packet behind it or none.
const ChannelPacket* RecvWindow::findP(const ChannelPacket& packet, Seqno highest) const {
    if (packet.isParity())
        return ParityHead::of(packet)->isQ ? _packets.find(packet.seqno - 1) : &packet;
    const int reach = std::min(MaxGroupSize, dlta_ushort(highest, packet.seqno));
    for (int distance = 1; distance <= reach; ++distance) {
        const ChannelPacket* later = _packets.find(packet.seqno + distance);
        if (const auto head = later ? ParityHead::of(*later) : std::nullopt)
            return !head->isQ && distance <= head->groupSize ? later : nullptr;
    }
    return nullptr;
}

// Rebuilds the first missing packet of the group; storing that one brings us back here for the second.
bool RecvWindow::recover(const ChannelPacket& p) {
    const Seqno first = p.seqno - ParityHead::of(p)->groupSize;
    const ChannelPacket* q = _packets.find(p.seqno + 1);
    if (q && !q->isParity())
        q = nullptr;
    if (!isAfter(q ? q->seqno : p.seqno, _scanned) || isReleased(first))
        return true;

    std::optional<Seqno> lost, alsoLost;
    for (Seqno seqno = first; seqno != p.seqno; ++seqno) {
        if (const ChannelPacket* member = _packets.find(seqno)) {
            if (member->isParity())
                return false;
        } else if (q ? alsoLost : lost) {
            return true;
        } else {
            (lost ? alsoLost : lost) = seqno;
        }
    }
    if (!lost)
        return true;

    ChannelFec fec(first, alsoLost.has_value());
    fec.load(p);
    if (alsoLost)
        fec.load(*q);
    for (Seqno seqno = first; seqno != p.seqno; ++seqno)
        if (const ChannelPacket* member = _packets.find(seqno))
            fec.add(*member);
    auto packet = fec.recover(*lost, alsoLost);
    if (packet)
        _rebuilt.push_back(std::move(*packet));
    return packet.has_value();
}

bool RecvWindow::takeInOrder(Seqno highest, std::vector<const ChannelPacket*>& packets) {
    bool contiguous = true;
    for (Seqno seqno = _scanned + 1; !isAfter(seqno, highest); ++seqno) {
        const ChannelPacket* packet = _packets.find(seqno);
        if (!packet) {
            contiguous = false;
        } else if (!packet->isData()) {
            if (contiguous)
                _scanned = seqno;
        } else if (packet->type == MSG_TYPE_DATA || previousData(*packet) == _delivered) {
            _delivered = _scanned = seqno;
            packets.push_back(packet);
        } else {
            // Its predecessor may still come, if there is a hole for it.
            return !contiguous && isAfter(previousData(*packet), _delivered);
        }
    }
    return true;
}

} // namespace Common::channel
