#pragma once

#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"

#include <optional>

namespace qivmme::vp8 {

/// What stands before the video in every VP8 payload (RFC 7741, 4.2).
struct PayloadDescriptor {
    /// Counts a stream's frames, with 7 or 15 bits.
    struct PictureId {
        uint16_t number = 0;
        int bits = 15;

        PictureId next() const { return {static_cast<uint16_t>((number + 1) & ((1 << bits) - 1)), bits}; }
        bool operator==(const PictureId&) const = default;
    };

    /// A frame's place in a stream with temporal layers.
    struct Layer {
        uint8_t temporal = 0;
        /// It is predicted from frames of the lowest layer alone.
        bool synchronised = false;
        /// Counts the frames of the lowest layer: its own, or the last one before it.
        uint8_t base = 0;
    };

    bool startsFrame = false;
    std::optional<PictureId> pictureId{};
    std::optional<Layer> layer{};

    static PayloadDescriptor read(rtc::ByteReader& in);
    /// Without a layer.
    void write(rtc::ByteWriter& out) const;
};

} // namespace qivmme::vp8
