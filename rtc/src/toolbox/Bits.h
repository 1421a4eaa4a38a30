#pragma once

#include "rtc/src/toolbox/Bytes.h"

namespace rtc {

/// Reads fields of up to 32 bits, the most significant bit first. It fails as a ByteReader does.
class BitReader {
public:
    explicit BitReader(ByteSpan bytes) : _bytes(bytes) {}

    bool ok() const { return _ok; }
    size_t remainingBits() const { return _bytes.size() * 8 - _position; }

    uint32_t bits(unsigned count);
    bool flag() { return bits(1) != 0; }
    void skip(size_t count);
    void alignToByte() { skip(remainingBits() % 8); }

    /// The exponential Golomb codes of H.264, ue(v) and se(v).
    uint32_t golomb();
    int32_t signedGolomb();

private:
    void fail();

    ByteSpan _bytes;
    size_t _position = 0;
    bool _ok = true;
};

/// Appends fields of up to 32 bits to a vector, the most significant bit first. The last byte is padded with zeros.
class BitWriter {
public:
    explicit BitWriter(Bytes& appendTo) : _bytes(appendTo) {}

    BitWriter& bits(uint32_t value, unsigned count);
    BitWriter& flag(bool value) { return bits(value, 1); }
    void alignToByte() { _freeBits = 0; }

private:
    Bytes& _bytes;
    unsigned _freeBits = 0;
};

} // namespace rtc
