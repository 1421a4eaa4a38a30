#pragma once

#include "Common/Buffer.h"
#include "Common/SpinLock.h"

#include <mutex>
#include <string_view>

namespace Common {

/// What String and Stream have in common: bytes that are cheap to copy, behind a spin lock. Several threads may read,
/// copy and change one object at once. The two exceptions: view(), and being moved from.
class ByteSequence {
public:
    int size() const noexcept { return _buffer.size(); }
    bool empty() const noexcept { return size() == 0; }

    /// The bytes, at no cost; good until this object is changed. Copy an object first that other threads may change.
    std::string_view view() const noexcept { return _buffer.view(); }

    Buffer buffer() const noexcept {
        if (empty())
            return {};
        const std::lock_guard guard(_lock);
        return _buffer;
    }

protected:
    constexpr ByteSequence() noexcept = default;
    explicit ByteSequence(Buffer buffer) noexcept : _buffer(std::move(buffer)) {}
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
        _lentState = Lent::Outdated;
        return write(_buffer);
    }

    Buffer takeBuffer() noexcept {
        _lentState = Lent::Outdated;
        return std::move(_buffer);
    }

    /// The shorter one is less; equal sizes compare as unsigned bytes.
    int compare(const ByteSequence& other) const noexcept {
        const int difference = size() - other.size();
        return difference != 0 ? difference : compareLocked(other);
    }

    bool byteAt(int index, unsigned char& out) const noexcept;

    /// What these two point at outlives changes of this object, up to the next call of either that follows a change.
    const char* lendBytes(int& len, int pos) const noexcept;
    const char* lendText(int& len) const;

private:
    enum class Lent : char { Outdated, Bytes, BytesAndNul };

    int compareLocked(const ByteSequence& other) const noexcept;

    Buffer _buffer;
    mutable Buffer _lent;
    mutable Lent _lentState = Lent::Outdated;
    mutable SpinLock _lock;
};

} // namespace Common
