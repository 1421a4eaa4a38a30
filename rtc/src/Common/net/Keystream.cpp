#include "rtc/src/Common/net/Keystream.h"

#include <algorithm>

namespace Common {

void Keystream::nextBlock() {
    for (size_t at = 0; at < BlockSize; at += 4) {
        _state[0] += 0x9E3779B9 + _blockNumber;
        _state[1] = (_state[1] + (_state[0] ^ (_state[0] >> 15))) * 0x2C1B3C6D;
        const uint32_t word = _state[1] ^ (_state[1] >> 13);
        for (size_t i = 0; i < 4; ++i)
            _block[at + i] = static_cast<uint8_t>(word >> (24 - 8 * i));
    }
    ++_blockNumber;
    _used = 0;
}

void Keystream::apply(const void* in, void* out, size_t size) {
    auto* from = static_cast<const uint8_t*>(in);
    auto* to = static_cast<uint8_t*>(out);
    while (size > 0) {
        if (_used == BlockSize)
            nextBlock();
        const size_t count = std::min(size, BlockSize - _used);
        const uint8_t* key = _block.data() + _used;
        for (size_t i = 0; i < count; ++i)
            to[i] = from[i] ^ key[i];
        from += count;
        to += count;
        size -= count;
        _used += count;
    }
}

void Keystream::apply(const BufferRef& in, int pos, int len, char* out) {
    in.forEachPiece(pos, len, [&](std::string_view piece) {
        apply(piece.data(), out, piece.size());
        out += piece.size();
    });
}

} // namespace Common
