#pragma once

#include "Common/BufferRef.h"
#include "Common/SpinLock.h"

#include <mutex>
#include <string_view>

namespace Common {

/// What String and Stream have in common: bytes that are cheap to copy, behind a spin lock. Several threads may read,
/// copy and change one object at once. That doesn't hold for `view`, `peek` and `contents`, nor for moving from it.
class ByteSequence {
public:
    int size() const noexcept { return _buffer.size(); }
    bool empty() const noexcept { return size() == 0; }

    // The views take no lock, and are good until this object is changed. Copy one first that other threads may change.

    /// All bytes. That costs nothing unless they lie in several pieces, which are then joined, once for all copies.
    std::string_view view() const noexcept { return _buffer.view(); }
    /// As many bytes from `pos` on as there are and as `scratch` would hold. It joins nothing.
    std::string_view peek(int pos, std::span<char> scratch) const noexcept {
        const int len = std::min(size() - pos, static_cast<int>(scratch.size()));
        if (pos < 0 || len <= 0)
            return {};
        return {_buffer.peek(pos, len, scratch.data()), static_cast<std::size_t>(len)};
    }
    /// The underlying buffer, which may be a chain of pieces.
    const BufferRef& contents() const noexcept { return _buffer; }

    BufferRef buffer() const noexcept {
        if (empty())
            return {};
        const std::lock_guard guard(_lock);
        return _buffer;
    }

protected:
    constexpr ByteSequence() noexcept = default;
    explicit ByteSequence(BufferRef buffer) noexcept : _buffer(std::move(buffer)) {}
    ByteSequence(const ByteSequence& other) noexcept : _buffer(other.buffer()) {}
    ByteSequence(ByteSequence&& other) noexcept : _buffer(other.takeBuffer()) {}
    ~ByteSequence() = default;

    template <class Read>
    auto inspect(Read read) const {
        const std::lock_guard guard(_lock);
        return read(_buffer);
    }

    template <class Write>
    auto change(Write write) {
        const std::lock_guard guard(_lock);
        _lentIsCurrent = false;
        return write(_buffer);
    }

    BufferRef takeBuffer() noexcept {
        _lentIsCurrent = false;
        return std::move(_buffer);
    }

    /// The shorter one is less; equal sizes compare as unsigned bytes.
    int compare(const ByteSequence& other) const noexcept {
        const int difference = size() - other.size();
        return difference != 0 ? difference : compareLocked(other);
    }

    bool byteAt(int index, unsigned char& out) const noexcept;

    /// The returned pointer stays valid when this object changes, until either function is called again after a change.
    const char* lendBytes(int& len, int pos) const noexcept;
    const char* lendText(int& len) const;

private:
    void lend() const noexcept;
    int compareLocked(const ByteSequence& other) const noexcept;

    BufferRef _buffer;
    mutable BufferRef _lent;
    mutable bool _lentIsCurrent = false;
    mutable SpinLock _lock;
};

} // namespace Common
