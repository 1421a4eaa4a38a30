#pragma once

#include <atomic>

namespace Common {

/// The reference-counted storage behind a BufferRef: a block of bytes, or a record that lists several.
struct BufferStorage {
    bool hasOneOwner() const noexcept { return references.load(std::memory_order_acquire) == 1; }

    std::atomic<int> references = 1;
};

/// The bytes follow it in the same allocation. Those between `_head` and `_tail` belong to some range, and never change
/// while the block is shared; the room on either side goes to the first range that claims it.
class BufferBlock : public BufferStorage {
public:
    BufferBlock(int head, int tail, int capacity) noexcept : _head(head), _tail(tail), _capacity(capacity) {}

    char* bytes() noexcept { return reinterpret_cast<char*>(this + 1); }

    /// Both claim `len` bytes beside the range that ends, or begins, at `offset`.
    bool claimBehind(int offset, int len) noexcept {
        return len <= _capacity - offset && moveBound(_tail, offset, offset + len);
    }
    bool claimBefore(int offset, int len) noexcept { return len <= offset && moveBound(_head, offset, offset - len); }

private:
    bool moveBound(std::atomic<int>& bound, int from, int to) noexcept {
        if (!hasOneOwner())
            return bound.compare_exchange_strong(from, to, std::memory_order_relaxed);
        bound.store(to, std::memory_order_relaxed);
        return true;
    }

    std::atomic<int> _head;
    std::atomic<int> _tail;
    const int _capacity;
};

} // namespace Common
