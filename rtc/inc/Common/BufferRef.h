#pragma once

#include "Common/BufferBlock.h"

#include <algorithm>
#include <span>
#include <string_view>
#include <utility>

namespace Common {

class Buffer;

/// What String and Stream are made of. Mostly it is one range of a counted block. Where two ranges meet and one is too
/// long to copy, it becomes a chain: it refers to a Buffer, which lists the ranges, until only one is left again.
///
/// Copies share blocks and Buffers, and what is shared never changes. Any threads may use the const operations at
/// once; only size() may be asked while another thread changes it.
class BufferRef {
public:
    /// Left free in front of a stream's bytes, for protocol headers.
    static constexpr int Headroom = 64;
    /// Ranges up to this size are copied rather than shared, so that they don't keep a large block alive.
    static constexpr int CopyLimit = 128;
    /// Ranges up to this size are copied rather than chained to others. Measured, a chain costs what a copy of 1 to
    /// 2 KiB does, and more if somebody then has it joined; so the pieces of a channel's datagram are copied.
    static constexpr int ChainLimit = 2048;
    static constexpr int MaxPieces = 16;

    constexpr BufferRef() noexcept = default;
    BufferRef(std::string_view bytes, int headroom);
    /// With room to grow into. It has a block even without bytes, and must then be given some next.
    BufferRef(std::string_view bytes, std::size_t headroom, std::size_t tailroom);
    BufferRef(const BufferRef& other) noexcept : _storage(other._storage), _offset(other._offset), _size(other.size()) {
        if (_storage)
            _storage->references.fetch_add(1, std::memory_order_relaxed);
    }
    BufferRef(BufferRef&& other) noexcept { swap(other); }
    BufferRef& operator=(BufferRef other) noexcept {
        swap(other);
        return *this;
    }
    ~BufferRef() {
        if (_storage && (_storage->hasOneOwner() || _storage->references.fetch_sub(1, std::memory_order_acq_rel) == 1))
            freeStorage();
    }

    void swap(BufferRef& other) noexcept {
        std::swap(_storage, other._storage);
        std::swap(_offset, other._offset);
        const int mine = size();
        setSize(other.size());
        other.setSize(mine);
    }

    int size() const noexcept { return _size.load(std::memory_order_relaxed); }

    // These operations need contiguous bytes. A chain is copied into one block once, and its Buffer caches that copy.

    const char* data() const noexcept { return isRange() ? rangeData() : _storage ? joined().rangeData() : ""; }
    std::string_view view() const noexcept { return {data(), static_cast<std::size_t>(size())}; }
    /// The same bytes as one range.
    const BufferRef& linear() const noexcept { return isChain() ? joined() : *this; }
    /// One range with a NUL behind the bytes, which counts in its size.
    BufferRef withNul() const;

    // These operations work on a chain without copying it. A `pos` and `len` must lie inside, unless said otherwise.

    /// The ranges in order; none is empty.
    std::span<const BufferRef> pieces() const noexcept {
        return isChain() ? chainPieces() : std::span(this, isRange() ? 1 : 0);
    }
    /// Calls `visit` with a view of each stretch of the `len` bytes at `pos`.
    template <class Visit>
    void forEachPiece(int pos, int len, Visit visit) const {
        forEachPart(pos, len, [&](const BufferRef& piece, int from, int count) {
            visit(std::string_view(piece.rangeData() + from, static_cast<std::size_t>(count)));
        });
    }
    void copyTo(char* out, int pos, int len) const noexcept;
    /// The `len` (above 0) bytes at `pos`, where they lie or else in `scratch`.
    const char* peek(int pos, int len, char* scratch) const noexcept {
        if (isRange()) [[likely]]
            return rangeData() + pos;
        copyTo(scratch, pos, len);
        return scratch;
    }
    char at(int pos) const noexcept {
        char scratch = 0;
        return *peek(pos, 1, &scratch);
    }
    /// Both order as unsigned bytes; `other` has this size.
    int compareAt(int pos, std::string_view bytes) const noexcept {
        return isRange() ? std::string_view(rangeData() + pos, bytes.size()).compare(bytes) : comparePieces(pos, bytes);
    }
    int compare(const BufferRef& other) const noexcept {
        return other.isRange() ? compareAt(0, other.view()) : compareToPieces(other);
    }
    /// A negative `pos` counts as 0, a negative `len` means "to the end", and the range is cut at the end.
    BufferRef slice(int pos, int len, int headroom) const;
    /// One range in a block of its own.
    BufferRef copy(int pos, int len, int headroom) const {
        if (isRange() && len > 0)
            return BufferRef({rangeData() + pos, static_cast<std::size_t>(len)}, headroom, 1);
        return copyPieces(pos, len, headroom);
    }

    /// Both add `len` (above 0) bytes and tell where to write them; that holds until the next change.
    char* appendSpace(int len) { return claimTail(len) ? extendTail(len) : growTail(len); }
    char* prependSpace(int len) { return claimHead(len) ? extendHead(len) : growHead(len); }

    /// The bytes may be those of view().
    void append(std::string_view bytes);
    /// `other` is another object, though it may be a copy of this one.
    void append(const BufferRef& other) {
        if (other.isRange() && other.size() <= ChainLimit && claimTail(other.size()))
            std::copy_n(other.rangeData(), other.size(), extendTail(other.size()));
        else
            appendAny(other);
    }

    /// Both take any `len`: below 1 nothing goes, above size() everything.
    void cutHead(int len) noexcept;
    void cutTail(int len) noexcept;

    void linearize() { *this = linear(); }

private:
    /// Marks an empty BufferRef and a chain, so that one comparison recognises a single range.
    static constexpr int NoRange = -1;

    explicit BufferRef(Buffer& record) noexcept;

    bool isRange() const noexcept { return _offset >= 0; }
    bool isChain() const noexcept { return !isRange() && _storage; }
    void setSize(int size) noexcept { _size.store(size, std::memory_order_relaxed); }
    void freeStorage() noexcept;

    template <class Visit>
    void forEachPart(int pos, int len, Visit visit) const {
        for (const BufferRef& piece : pieces()) {
            if (const int count = std::min(piece.size() - pos, len); count > 0) {
                visit(piece, pos, count);
                len -= count;
            }
            pos = std::max(pos - piece.size(), 0);
        }
    }

    // Growing a single range: it claims the free room beside it in its block, or else moves to a larger block.

    BufferBlock& block() const noexcept { return static_cast<BufferBlock&>(*_storage); }
    char* rangeData() const noexcept { return block().bytes() + _offset; }
    bool claimTail(int len) noexcept { return isRange() && block().claimBehind(_offset + size(), len); }
    bool claimHead(int len) noexcept { return isRange() && block().claimBefore(_offset, len); }
    /// Copies the bytes to a new block with room behind them. The result keeps the old block alive for the caller.
    BufferRef moveForTail(int len, std::size_t spare);
    void moveForHead(int len);
    char* extendTail(int len) noexcept {
        const int before = size();
        setSize(before + len);
        return rangeData() + before;
    }
    char* extendHead(int len) noexcept {
        _offset -= len;
        setSize(size() + len);
        return rangeData();
    }

    // Chains, and growth that may begin one.

    Buffer& record() const noexcept;
    std::span<const BufferRef> chainPieces() const noexcept;
    const BufferRef& joined() const noexcept;
    BufferRef copyPieces(int pos, int len, int headroom) const;
    int comparePieces(int pos, std::string_view bytes) const noexcept;
    int compareToPieces(const BufferRef& other) const noexcept;
    void appendAny(const BufferRef& other);
    /// `previous` takes a range that had to move.
    char* growTail(int len, BufferRef* previous = nullptr);
    char* growHead(int len);
    void unshare();
    Buffer& makeSlot();
    void linkTail(BufferRef piece);
    void linkHead(BufferRef piece);
    void cutChain(int head, int tail) noexcept;

    BufferStorage* _storage = nullptr;
    int _offset = NoRange;
    std::atomic<int> _size = 0;
};

} // namespace Common
