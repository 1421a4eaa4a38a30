#pragma once

#include "Common/BufferRef.h"
#include "Common/SpinLock.h"

#include <array>
#include <mutex>

namespace Common {

/// The record of a chain: its ranges in order. It comes from BufferResources and goes back there. Only a sole owner
/// changes it, and only while it has no joined copy.
class Buffer : public BufferStorage {
public:
    std::span<const BufferRef> pieces() const noexcept { return std::span(_slots).first(_count); }
    bool isFull() const noexcept { return _count == _slots.size(); }
    BufferRef& front() noexcept { return _slots.front(); }
    BufferRef& back() noexcept { return _slots[_count - 1]; }

    /// Both need a free slot.
    void pushBack(BufferRef piece) noexcept;
    void pushFront(BufferRef piece) noexcept;
    /// Both leave at least one byte.
    void cutHead(int len) noexcept;
    void cutTail(int len) noexcept;
    /// Lets go of every block.
    void clear() noexcept;

    bool isJoined() const noexcept { return _isJoined.load(std::memory_order_acquire); }

    /// All bytes as one range, which the first thread that asks makes by `join`. It stays until clear().
    template <class Join>
    const BufferRef& joined(Join join) {
        if (!isJoined()) {
            const std::lock_guard guard(_joining);
            if (!isJoined()) {
                _joined = join();
                _isJoined.store(true, std::memory_order_release);
            }
        }
        return _joined;
    }

private:
    std::size_t _count = 0;
    std::atomic<bool> _isJoined = false;
    SpinLock _joining;
    BufferRef _joined;
    std::array<BufferRef, BufferRef::MaxPieces> _slots;
};

} // namespace Common
