#include "Common/BufferRef.h"

#include "rtc/src/Common/base/Buffer.h"
#include "rtc/src/Common/base/BufferResources.h"

#include <climits>
#include <new>
#include <stdexcept>

namespace Common {
namespace {

// The least that a range gains when it has to move in order to grow.
constexpr std::size_t MinGrowth = 128;

// A block of twice this, with room on both sides, can still be measured by an int.
constexpr std::size_t MaxSize = INT_MAX / 2 - 4 * MinGrowth;

int checkedSize(std::size_t size, std::size_t more = 0) {
    if (size + more > MaxSize)
        throw std::length_error("buffer too large");
    return static_cast<int>(size + more);
}

} // namespace

// The byte behind the range is for the NUL of c_str().
BufferRef::BufferRef(std::string_view bytes, int headroom) {
    if (!bytes.empty())
        *this = BufferRef(bytes, static_cast<std::size_t>(headroom), 1);
}

BufferRef::BufferRef(std::string_view bytes, std::size_t headroom, std::size_t tailroom)
    : _offset(static_cast<int>(headroom)), _size(checkedSize(bytes.size())) {
    // The allocator rounds up to this anyway.
    constexpr std::size_t Granule = 16;
    const std::size_t capacity = (headroom + bytes.size() + tailroom + Granule - 1) / Granule * Granule;
    _storage = new (::operator new(sizeof(BufferBlock) + capacity))
        BufferBlock(_offset, _offset + size(), static_cast<int>(capacity));
    std::copy(bytes.begin(), bytes.end(), rangeData());
}

BufferRef::BufferRef(Buffer& record) noexcept : _storage(&record) {}

void BufferRef::freeStorage() noexcept {
    if (isRange())
        ::operator delete(&block());
    else
        BufferResources::release(record());
}

Buffer& BufferRef::record() const noexcept {
    return static_cast<Buffer&>(*_storage);
}

// Reading

std::span<const BufferRef> BufferRef::chainPieces() const noexcept {
    return record().pieces();
}

const BufferRef& BufferRef::joined() const noexcept {
    return record().joined([this] {
        BufferRef whole = chainPieces().front();
        const int first = whole.size();
        const int rest = size() - first;
        // One that keeps growing at its end is joined again and again, and must not be copied whole each time.
        if (!whole.claimTail(rest))
            whole.moveForTail(rest, rest < first ? size() : 1);
        copyTo(whole.extendTail(rest), first, rest);
        return whole;
    });
}

BufferRef BufferRef::withNul() const {
    // The NUL is claimed like any other byte, so nobody who shares the block can write over it.
    BufferRef text = linear();
    if (!text.claimTail(1))
        text.moveForTail(1, 0);
    *text.extendTail(1) = '\0';
    return text;
}

void BufferRef::copyTo(char* out, int pos, int len) const noexcept {
    if (isRange())
        std::copy_n(rangeData() + pos, len, out);
    else
        forEachPiece(pos, len, [&](std::string_view piece) { out = std::copy(piece.begin(), piece.end(), out); });
}

int BufferRef::comparePieces(int pos, std::string_view bytes) const noexcept {
    int order = 0;
    forEachPiece(pos, static_cast<int>(bytes.size()), [&](std::string_view piece) {
        if (order == 0)
            order = piece.compare(bytes.substr(0, piece.size()));
        bytes.remove_prefix(piece.size());
    });
    return order;
}

int BufferRef::compareToPieces(const BufferRef& other) const noexcept {
    if (_storage == other._storage)
        return 0;
    int pos = 0;
    for (const BufferRef& piece : other.pieces()) {
        if (const int order = compareAt(pos, piece.view()); order != 0)
            return order;
        pos += piece.size();
    }
    return 0;
}

BufferRef BufferRef::slice(int pos, int len, int headroom) const {
    pos = std::clamp(pos, 0, size());
    if (len < 0 || len > size() - pos)
        len = size() - pos;
    if (len <= CopyLimit)
        return copy(pos, len, headroom);
    if (isRange()) {
        BufferRef part = *this;
        part._offset += pos;
        part.setSize(len);
        return part;
    }
    BufferRef part;
    forEachPart(pos, len, [&](const BufferRef& piece, int from, int count) {
        if (count == len)
            part = piece.slice(from, count, headroom);
        else if (len > ChainLimit)
            part.linkTail(piece.slice(from, count, headroom));
    });
    if (part.size() == 0)
        return copy(pos, len, headroom);
    return part;
}

BufferRef BufferRef::copyPieces(int pos, int len, int headroom) const {
    if (len == 0)
        return {};
    BufferRef own({}, headroom, len + 1);
    copyTo(own.appendSpace(len), pos, len);
    return own;
}

// Growing

BufferRef BufferRef::moveForTail(int len, std::size_t spare) {
    BufferRef other(view(), Headroom, len + spare);
    swap(other);
    claimTail(len);
    return other;
}

void BufferRef::moveForHead(int len) {
    *this = BufferRef(view(), len + MinGrowth, MinGrowth);
    claimHead(len);
}

char* BufferRef::growTail(int len, BufferRef* previous) {
    const int grown = checkedSize(size(), len);
    unshare();
    BufferRef& last = isChain() ? record().back() : *this;
    if (!last.claimTail(len)) {
        // A lone range that has filled its own block is being written bit by bit: it doubles, and stays one.
        // NOLINTNEXTLINE(clang-analyzer-core.CallAndMessage): a range with bytes has storage
        if (last.size() > ChainLimit && (isChain() || !_storage->hasOneOwner())) {
            BufferRef piece;
            char* space = piece.appendSpace(len);
            linkTail(std::move(piece));
            return space;
        }
        BufferRef moved = last.moveForTail(len, std::max<std::size_t>(MinGrowth, last.size()));
        if (previous)
            previous->swap(moved);
    }
    char* space = last.extendTail(len);
    setSize(grown);
    return space;
}

char* BufferRef::growHead(int len) {
    const int grown = checkedSize(size(), len);
    unshare();
    BufferRef& first = isChain() ? record().front() : *this;
    if (!first.claimHead(len)) {
        if (first.size() > ChainLimit) {
            BufferRef piece;
            char* space = piece.prependSpace(len);
            linkHead(std::move(piece));
            return space;
        }
        first.moveForHead(len);
    }
    char* space = first.extendHead(len);
    setSize(grown);
    return space;
}

void BufferRef::append(std::string_view bytes) {
    if (bytes.empty())
        return;
    const int len = checkedSize(bytes.size());
    BufferRef previous; // `bytes` may lie in it
    std::copy(bytes.begin(), bytes.end(), claimTail(len) ? extendTail(len) : growTail(len, &previous));
}

void BufferRef::appendAny(const BufferRef& other) {
    if (size() == 0 && other.size() > CopyLimit) {
        *this = other;
    } else if (other.size() > ChainLimit) {
        checkedSize(size(), other.size());
        for (const BufferRef& piece : other.pieces())
            piece.size() > ChainLimit ? linkTail(piece) : append(piece.view());
    } else if (other.size() > 0) {
        other.copyTo(appendSpace(other.size()), 0, other.size());
    }
}

/// Afterwards it is no chain, or one whose record may be changed. A join that has been paid for is kept.
void BufferRef::unshare() {
    if (!isChain())
        return;
    // In this order: another owner may join it just before it lets go.
    const bool isShared = !_storage->hasOneOwner();
    if (record().isJoined()) {
        linearize();
    } else if (isShared) {
        BufferRef own(BufferResources::take());
        for (const BufferRef& piece : chainPieces())
            own.record().pushBack(piece);
        own.setSize(size());
        swap(own);
    }
}

/// Makes this a chain with a free slot, in a record of its own.
Buffer& BufferRef::makeSlot() {
    if (isChain() && record().isFull())
        linearize();
    unshare();
    if (isRange()) {
        BufferRef chain(BufferResources::take());
        chain.setSize(size());
        chain.record().pushBack(*this); // not moved: size() may be asked meanwhile
        swap(chain);
    }
    return record();
}

void BufferRef::linkTail(BufferRef piece) {
    if (size() == 0)
        return swap(piece);
    const int grown = size() + piece.size();
    makeSlot().pushBack(std::move(piece));
    setSize(grown);
}

void BufferRef::linkHead(BufferRef piece) {
    const int grown = size() + piece.size();
    makeSlot().pushFront(std::move(piece));
    setSize(grown);
}

// Cutting

void BufferRef::cutHead(int len) noexcept {
    if (len <= 0)
        return;
    if (len >= size()) {
        *this = BufferRef();
    } else if (isRange()) {
        _offset += len;
        setSize(size() - len);
    } else {
        cutChain(len, 0);
    }
}

void BufferRef::cutTail(int len) noexcept {
    if (len <= 0)
        return;
    if (len >= size())
        *this = BufferRef();
    else if (isRange())
        setSize(size() - len);
    else
        cutChain(0, len);
}

void BufferRef::cutChain(int head, int tail) noexcept {
    unshare();
    if (isRange()) {
        cutHead(head);
        return cutTail(tail);
    }
    record().cutHead(head);
    record().cutTail(tail);
    setSize(size() - head - tail);
    if (chainPieces().size() == 1)
        *this = std::move(record().front());
}

} // namespace Common
