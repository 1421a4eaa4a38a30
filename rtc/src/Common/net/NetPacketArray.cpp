#include "rtc/src/Common/net/NetPacketArray.h"

#include "Common/Log.h"

#include <iterator>
#include <utility>

namespace Common {

void NetPacketArray::append(const Stream& data, unsigned ticks, bool goesOn) {
    _entityPkts.push_back({data, ticks, goesOn});
    _totalSize += _entityPkts.back().data.size();
}

void NetPacketArray::prependAll(NetPacketArray& other) {
    _entityPkts.insert(_entityPkts.begin(), std::make_move_iterator(other._entityPkts.begin()),
                       std::make_move_iterator(other._entityPkts.end()));
    _totalSize += other._totalSize;
    other.clear();
}

NetPacketArray::Packet NetPacketArray::popFront() {
    Packet packet = std::move(_entityPkts.front());
    _entityPkts.pop_front();
    _totalSize -= packet.data.size();
    return packet;
}

void NetPacketArray::commitSize(unsigned size) {
    while (size > 0 && !empty() && size >= static_cast<unsigned>(front().data.size()))
        size -= popFront().data.size();
    if (size == 0)
        return;
    if (empty()) {
        log(LogError, "Common", "NetPacketArray::commitSize error:" + String(size) + ":" + String(_totalSize));
        return;
    }
    _entityPkts.front().data.cutHead(static_cast<int>(size));
    _totalSize -= size;
}

void NetPacketArray::clear() {
    _entityPkts.clear();
    _totalSize = 0;
}

} // namespace Common
