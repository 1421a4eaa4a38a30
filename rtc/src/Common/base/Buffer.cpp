#include "Common/Buffer.h"

#include <algorithm>
#include <climits>
#include <new>
#include <stdexcept>

namespace Common {
namespace {

// The least that a buffer gains when it has to move in order to grow.
constexpr std::size_t MinGrowth = 128;

} // namespace

// The byte behind the range is for the NUL of c_str().
Buffer::Buffer(std::string_view bytes, int headroom) {
    if (!bytes.empty())
        *this = Buffer(bytes, static_cast<std::size_t>(headroom), 1);
}

Buffer::Buffer(std::string_view bytes, std::size_t headroom, std::size_t tailroom) {
    // The allocator rounds up to this anyway.
    constexpr std::size_t Granule = 16;
    const std::size_t capacity = (headroom + bytes.size() + tailroom + Granule - 1) / Granule * Granule;
    if (capacity > INT_MAX)
        throw std::length_error("buffer too large");
    _offset = static_cast<int>(headroom);
    setSize(static_cast<int>(bytes.size()));
    _block = new (::operator new(sizeof(Block) + capacity))
        Block{{1}, {_offset}, {_offset + size()}, static_cast<int>(capacity)};
    std::copy(bytes.begin(), bytes.end(), _block->bytes() + _offset);
}

void Buffer::freeBlock() noexcept {
    ::operator delete(_block);
}

Buffer Buffer::slice(int pos, int len, int headroom) const {
    pos = std::clamp(pos, 0, size());
    if (len < 0 || len > size() - pos)
        len = size() - pos;
    if (len <= CopyLimit)
        return Buffer(view().substr(pos, len), headroom);
    Buffer part = *this;
    part._offset += pos;
    part.setSize(len);
    return part;
}

Buffer Buffer::moveForTail(std::size_t len) {
    Buffer other(view(), Headroom, len + std::max(MinGrowth, view().size()));
    swap(other);
    claimTail(static_cast<int>(len));
    return other;
}

char* Buffer::prependSpace(int len) {
    if (!_block || len > _offset || !moveBound(_block->head, _offset, _offset - len)) {
        *this = Buffer(view(), len + std::max(MinGrowth, view().size() / 8), MinGrowth);
        moveBound(_block->head, _offset, _offset - len);
    }
    _offset -= len;
    setSize(size() + len);
    return _block->bytes() + _offset;
}

void Buffer::append(std::string_view bytes) {
    if (bytes.empty())
        return;
    Buffer previous; // `bytes` may lie in it
    if (bytes.size() > INT_MAX || !claimTail(static_cast<int>(bytes.size())))
        previous = moveForTail(bytes.size());
    std::copy(bytes.begin(), bytes.end(), _block->bytes() + _offset + size());
    setSize(size() + static_cast<int>(bytes.size()));
}

void Buffer::append(const Buffer& other) {
    if (size() == 0 && other.size() > CopyLimit)
        *this = other;
    else
        append(other.view());
}

void Buffer::cutHead(int len) noexcept {
    if (len >= size()) {
        *this = Buffer();
    } else if (len > 0) {
        _offset += len;
        setSize(size() - len);
    }
}

void Buffer::cutTail(int len) noexcept {
    if (len >= size())
        *this = Buffer();
    else if (len > 0)
        setSize(size() - len);
}

} // namespace Common
