#include "rtc/src/client/qod/SendHistory.h"

#include "rtc/src/client/qod/QodPacket.h"

namespace rtc::qod {
namespace {

constexpr size_t RecentCount = 100;
constexpr Ms RecentTime = 100;

} // namespace

void SendHistory::setSize(size_t slotCount) {
    if (slotCount != _slotCount)
        _slots.clear();
    _slotCount = slotCount;
}

void SendHistory::Store(uint16_t seq, ByteSpan datagram, Ms now) {
    if (_slotCount == 0)
        return;
    if (_slots.empty()) {
        _newest = 0;
        _slots.resize(_slotCount);
        // All at once, or the slots would go on growing for minutes, each to the largest packet that it ever held.
        for (Packet& slot : _slots)
            slot.datagram.reserve(Mtu);
    }
    _newest = (_newest + 1) % _slots.size();
    Packet& packet = _slots[_newest];
    packet.seq = seq;
    packet.sendTime = now;
    packet.resendTime.reset();
    packet.datagram.assign(datagram.begin(), datagram.end());
}

SendHistory::Packet* SendHistory::Find(uint16_t seq) {
    if (_slots.empty())
        return nullptr;
    const uint16_t age = _slots[_newest].seq - seq;
    if (age >= _slots.size())
        return nullptr;
    Packet& packet = _slots[indexOf(age)];
    return packet.datagram.empty() ? nullptr : &packet;
}

std::vector<ByteSpan> SendHistory::CollectRecent(Ms now) const {
    std::vector<ByteSpan> recent;
    for (size_t age = 0; age + 1 < _slots.size() && age < RecentCount; ++age) {
        const Packet& packet = _slots[indexOf(age)];
        if (packet.datagram.empty() || now - packet.sendTime > RecentTime)
            break;
        recent.emplace_back(packet.datagram);
    }
    return recent;
}

} // namespace rtc::qod
