#pragma once

#include "Common/BufferRef.h"

#include <array>
#include <cstddef>
#include <cstdint>

namespace Common {

/// The scrambling of one direction of an "stcp" connection or of a net stream with a security head ("sudp").
/// It is a wire format and hides nothing: the seed travels in the clear in front of the data. Both ends must use the
/// same blocks, which are made in Keystream.cpp and nowhere else.
class Keystream {
public:
    explicit Keystream(uint32_t seed) : _state{seed, seed} {}

    /// Writes `size` bytes of `in`, XORed with the next bytes of the keystream, to `out` (which may be `in`).
    /// Scrambling and unscrambling are the same.
    void apply(const void* in, void* out, size_t size);
    /// The same for the `len` bytes at `pos`, however they lie.
    void apply(const BufferRef& in, int pos, int len, char* out);

private:
    static constexpr size_t BlockSize = 16;

    void nextBlock();

    std::array<uint32_t, 2> _state;
    std::array<uint8_t, BlockSize> _block{};
    uint32_t _blockNumber = 0;
    size_t _used = BlockSize;
};

} // namespace Common
