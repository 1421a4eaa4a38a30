#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <array>
#include <optional>
#include <vector>

// H.263 pictures, as the film plugin's library codes them.
namespace qivmme {

/// A block of 16x16 pixels at which a coded picture may be cut, and what a decoder needs to know to go on from there.
struct H263Block {
    size_t bitPosition = 0;
    uint8_t quantiser = 0;
    /// The group of blocks that it belongs to, and its place in that.
    uint8_t group = 0;
    uint16_t address = 0;
    /// The prediction of its motion: across and down, for the whole block and for its third quarter.
    std::array<int8_t, 4> motion{};
};

struct H263Picture {
    rtc::Bytes data{};
    /// Some of its blocks, from the first to the last.
    std::vector<H263Block> blocks{};
    bool keyFrame = false;
};

class H263Encoder {
public:
    virtual ~H263Encoder() = default;
    /// `i420` has the encoder's size. The quantiser is from 1, the finest, to 31.
    virtual std::optional<H263Picture> encode(rtc::ByteSpan i420, int quantiser, bool keyFrame) = 0;
};

class H263Decoder {
public:
    struct Picture {
        int width = 0;
        int height = 0;
        rtc::Bytes i420{};
    };

    virtual ~H263Decoder() = default;
    virtual std::optional<Picture> decode(rtc::ByteSpan frame) = 0;
};

} // namespace qivmme
