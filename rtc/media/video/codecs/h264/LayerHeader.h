#pragma once

#include "rtc/media/video/codecs/Coding.h"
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
    FramePlace place;

    void write(rtc::ByteWriter& out) const {
        out.u8(static_cast<uint8_t>(startsFrame << 7 | place.keyFrame << 6 | place.spatialLayer << 4 |
                                    place.temporalLevel));
        out.u16(place.number).u8(place.referenceDistance).u8(place.baseDistance);
    }

    /// All zeros for a payload that is too short.
    static LayerHeader of(rtc::ByteSpan payload) {
        rtc::ByteReader in(payload);
        const uint8_t flags = in.u8();
        return {(flags & 0x80) != 0,
                {(flags & 0x40) != 0, uint8_t(flags >> 4 & 3), uint8_t(flags & 15), in.u16(), in.u8(), in.u8()}};
    }
};

} // namespace qivmme::h264
