#pragma once

#include <atomic>
#include <string_view>
#include <utility>

namespace Common {

/// What String and Stream are made of: a contiguous range of a reference-counted block. Copies share the block, and
/// shared bytes never change. A range grows in place when it is the first to claim the room next to it, and moves to a
/// new block otherwise. It takes no lock; only size() may be asked while another thread changes it.
class Buffer {
public:
    /// Left free in front of a stream's bytes, for protocol headers.
    static constexpr int Headroom = 64;
    /// Ranges up to this size are copied rather than shared, so that they don't keep a large block alive.
    static constexpr int CopyLimit = 128;

    constexpr Buffer() noexcept = default;
    Buffer(std::string_view bytes, int headroom);
    Buffer(const Buffer& other) noexcept : _block(other._block), _offset(other._offset), _size(other.size()) {
        if (_block)
            _block->references.fetch_add(1, std::memory_order_relaxed);
    }
    Buffer(Buffer&& other) noexcept { swap(other); }
    Buffer& operator=(Buffer other) noexcept {
        swap(other);
        return *this;
    }
    ~Buffer() {
        if (_block && (isSoleOwner() || _block->references.fetch_sub(1, std::memory_order_acq_rel) == 1))
            freeBlock();
    }

    void swap(Buffer& other) noexcept {
        std::swap(_block, other._block);
        std::swap(_offset, other._offset);
        const int mine = size();
        setSize(other.size());
        other.setSize(mine);
    }

    int size() const noexcept { return _size.load(std::memory_order_relaxed); }
    const char* data() const noexcept { return _block ? _block->bytes() + _offset : ""; }
    std::string_view view() const noexcept { return {data(), static_cast<std::size_t>(size())}; }

    /// A negative `pos` counts as 0, a negative `len` means "to the end", and the range is cut at the end.
    Buffer slice(int pos, int len, int headroom) const;

    /// Both add `len` (above 0) bytes and tell where to write them; that holds until the next change.
    char* appendSpace(int len) {
        if (!claimTail(len)) [[unlikely]]
            moveForTail(len);
        const int before = size();
        setSize(before + len);
        return _block->bytes() + _offset + before;
    }
    char* prependSpace(int len);

    /// The bytes may be this buffer's own.
    void append(std::string_view bytes);
    void append(const Buffer& other);

    /// Both take any `len`: below 1 nothing goes, above size() everything.
    void cutHead(int len) noexcept;
    void cutTail(int len) noexcept;

private:
    // The bytes follow it in the same allocation.
    struct Block {
        std::atomic<int> references;
        std::atomic<int> head; // no range reaches below it
        std::atomic<int> tail; // no range reaches beyond it
        int capacity;

        char* bytes() noexcept { return reinterpret_cast<char*>(this + 1); }
    };

    Buffer(std::string_view bytes, std::size_t headroom, std::size_t tailroom);

    bool isSoleOwner() const noexcept { return _block->references.load(std::memory_order_acquire) == 1; }
    void setSize(int size) noexcept { _size.store(size, std::memory_order_relaxed); }

    bool moveBound(std::atomic<int>& bound, int from, int to) noexcept {
        if (!isSoleOwner())
            return bound.compare_exchange_strong(from, to, std::memory_order_relaxed);
        bound.store(to, std::memory_order_relaxed);
        return true;
    }

    bool claimTail(int len) noexcept {
        const int end = _offset + size();
        return _block && len <= _block->capacity - end && moveBound(_block->tail, end, end + len);
    }

    /// Moves to a new block with `len` bytes claimed behind the range, and gives the old range.
    Buffer moveForTail(std::size_t len);
    void freeBlock() noexcept;

    Block* _block = nullptr;
    int _offset = 0;
    std::atomic<int> _size = 0;
};

} // namespace Common
