#pragma once

#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"

namespace qivmme::h264 {

/// What stands before the H.264 payload in every "H264-SVC" packet. From it a receiver knows whether it can decode the
/// frame, whichever others a forwarder has left out.
///
///     start (1 bit), key frame (1), spatial layer (2), temporal level (4), number (16), reference (8), base (8)
struct LayerHeader {
    static constexpr size_t Length = 5;

    bool startsFrame = false;
    bool keyFrame = false;
    uint8_t spatialLayer = 0;
    uint8_t temporalLevel = 1;
    /// Counts the frames sent in this spatial layer.
    uint16_t number = 0;
    /// How many frames back the one lies that this is predicted from, and the last one of the lowest level.
    uint8_t referenceDistance = 0;
    uint8_t baseDistance = 0;

    uint16_t reference() const { return static_cast<uint16_t>(number - referenceDistance); }
    uint16_t base() const { return static_cast<uint16_t>(number - baseDistance); }

    void write(rtc::ByteWriter& out) const {
        out.u8(static_cast<uint8_t>(startsFrame << 7 | keyFrame << 6 | spatialLayer << 4 | temporalLevel));
        out.u16(number).u8(referenceDistance).u8(baseDistance);
    }

    static LayerHeader read(rtc::ByteReader& in) {
        const uint8_t flags = in.u8();
        return {(flags & 0x80) != 0,
                (flags & 0x40) != 0,
                uint8_t(flags >> 4 & 3),
                uint8_t(flags & 15),
                in.u16(),
                in.u8(),
                in.u8()};
    }
};

} // namespace qivmme::h264
