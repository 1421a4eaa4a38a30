#include "rtc/src/Common/base/Buffer.h"

#include "Common/Log.h"

namespace Common {

void Buffer::pushBack(BufferRef piece) noexcept {
    if (isFull())
        assertFatal("!isFull()");
    _slots[_count++].swap(piece);
}

void Buffer::pushFront(BufferRef piece) noexcept {
    pushBack(std::move(piece));
    for (std::size_t slot = _count - 1; slot > 0; --slot)
        _slots[slot].swap(_slots[slot - 1]);
}

void Buffer::cutHead(int len) noexcept {
    std::size_t gone = 0;
    for (; gone < _count && len >= _slots[gone].size(); ++gone)
        len -= std::exchange(_slots[gone], {}).size();
    if (gone == _count)
        assertFatal("gone < _count");
    _count -= gone;
    for (std::size_t slot = 0; gone > 0 && slot < _count; ++slot)
        _slots[slot].swap(_slots[slot + gone]);
    front().cutHead(len);
}

void Buffer::cutTail(int len) noexcept {
    for (; _count > 0 && len >= back().size(); --_count)
        len -= std::exchange(back(), {}).size();
    if (_count == 0)
        assertFatal("_count > 0");
    back().cutTail(len);
}

void Buffer::clear() noexcept {
    for (; _count > 0; --_count)
        back() = {};
    _joined = {};
    _isJoined.store(false, std::memory_order_relaxed);
}

} // namespace Common
