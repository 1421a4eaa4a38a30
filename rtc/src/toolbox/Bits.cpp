#include "rtc/src/toolbox/Bits.h"

namespace rtc {

uint32_t BitReader::bits(unsigned count) {
    if (count > 32 || count > remainingBits()) {
        fail();
        return 0;
    }
    uint32_t value = 0;
    for (; count > 0; --count, ++_position)
        value = value << 1 | (_bytes[_position / 8] >> (7 - _position % 8) & 1);
    return value;
}

void BitReader::skip(size_t count) {
    if (count > remainingBits())
        fail();
    else
        _position += count;
}

uint32_t BitReader::golomb() {
    unsigned zeros = 0;
    while (!flag() && _ok) {
        if (++zeros == 32)
            fail();
    }
    const uint32_t suffix = bits(zeros);
    return _ok ? (1u << zeros) - 1 + suffix : 0;
}

int32_t BitReader::signedGolomb() {
    const uint32_t code = golomb();
    const auto half = static_cast<int32_t>(code / 2);
    return code % 2 ? half + 1 : -half;
}

void BitReader::fail() {
    _ok = false;
    _position = _bytes.size() * 8;
}

BitWriter& BitWriter::bits(uint32_t value, unsigned count) {
    while (count-- > 0) {
        if (_freeBits == 0) {
            _bytes.push_back(0);
            _freeBits = 8;
        }
        _bytes.back() |= (value >> count & 1) << --_freeBits;
    }
    return *this;
}

} // namespace rtc
