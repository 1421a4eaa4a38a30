#pragma once

#include "rtc/src/toolbox/Bytes.h"

namespace rtc {

/// Reads a packet or a file from front to back. A read past the end gives zero or an empty span, and so does every
/// read after it; so read all fields, then ask `ok()` once.
class ByteReader {
public:
    explicit ByteReader(ByteSpan bytes, ByteOrder order = ByteOrder::Big) : _rest(bytes), _order(order) {}

    bool ok() const { return _ok; }
    size_t remaining() const { return _rest.size(); }
    bool atEnd() const { return _rest.empty(); }

    uint8_t u8() { return static_cast<uint8_t>(number(1)); }
    uint16_t u16() { return static_cast<uint16_t>(number(2)); }
    uint32_t u24() { return static_cast<uint32_t>(number(3)); }
    uint32_t u32() { return static_cast<uint32_t>(number(4)); }
    uint64_t u64() { return number(8); }

    /// The result points into the input.
    ByteSpan bytes(size_t count) {
        if (count > _rest.size()) {
            fail();
            return {};
        }
        const ByteSpan taken = _rest.first(count);
        _rest = _rest.subspan(count);
        return taken;
    }
    std::string_view text(size_t count) { return asText(bytes(count)); }
    void skip(size_t count) { bytes(count); }
    /// Takes all that is left.
    ByteSpan rest() { return bytes(_rest.size()); }

    /// For a caller that has read a value which can't be right.
    void fail() {
        _ok = false;
        _rest = {};
    }

private:
    uint64_t number(size_t size) {
        const ByteSpan field = bytes(size);
        uint64_t value = 0;
        for (size_t i = 0; i < field.size(); ++i)
            value = value << 8 | field[_order == ByteOrder::Big ? i : field.size() - 1 - i];
        return value;
    }

    ByteSpan _rest;
    ByteOrder _order;
    bool _ok = true;
};

} // namespace rtc
