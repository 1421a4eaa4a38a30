#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <algorithm>

namespace rtc {

/// Writes a packet or a file from front to back, either at the end of a vector or into a buffer of fixed size. A write
/// that doesn't fit the buffer is left out, and so is every write after it; so write all fields, then ask `ok()` once.
class ByteWriter {
public:
    explicit ByteWriter(Bytes& appendTo, ByteOrder order = ByteOrder::Big)
        : _vector(&appendTo), _size(appendTo.size()), _order(order) {}
    explicit ByteWriter(std::span<uint8_t> buffer, ByteOrder order = ByteOrder::Big) : _buffer(buffer), _order(order) {}

    bool ok() const { return _ok; }
    /// Counts from the start of the vector or the buffer.
    size_t size() const { return _size; }
    /// All that the vector or the buffer holds so far, for a length field that is filled in last.
    std::span<uint8_t> written() const { return _vector ? std::span(*_vector) : _buffer.first(_size); }

    ByteWriter& u8(uint8_t value) { return number(value, 1); }
    ByteWriter& u16(uint16_t value) { return number(value, 2); }
    ByteWriter& u24(uint32_t value) { return number(value, 3); }
    ByteWriter& u32(uint32_t value) { return number(value, 4); }
    ByteWriter& u64(uint64_t value) { return number(value, 8); }

    /// `data` must not point into the vector that is being written.
    ByteWriter& bytes(ByteSpan data) {
        const std::span<uint8_t> field = claim(data.size());
        std::copy_n(data.begin(), field.size(), field.begin());
        return *this;
    }
    ByteWriter& text(std::string_view data) { return bytes(asBytes(data)); }
    ByteWriter& zeros(size_t count) {
        const std::span<uint8_t> field = claim(count);
        std::fill(field.begin(), field.end(), 0);
        return *this;
    }

private:
    std::span<uint8_t> claim(size_t count) {
        if (_vector) {
            _size = _vector->size();
            _vector->resize(_size + count);
        } else if (!_ok || count > _buffer.size() - _size) {
            _ok = false;
            return {};
        }
        _size += count;
        return written().last(count);
    }

    ByteWriter& number(uint64_t value, size_t size) {
        const std::span<uint8_t> field = claim(size);
        for (size_t i = 0; i < field.size(); ++i, value >>= 8)
            field[_order == ByteOrder::Little ? i : field.size() - 1 - i] = static_cast<uint8_t>(value);
        return *this;
    }

    Bytes* _vector = nullptr;
    std::span<uint8_t> _buffer;
    size_t _size = 0;
    ByteOrder _order;
    bool _ok = true;
};

} // namespace rtc
