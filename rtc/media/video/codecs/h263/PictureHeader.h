#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <optional>

namespace qivmme::h263 {

/// The first fields of a coded picture.
struct PictureHeader {
    /// Its number, which also counts pictures that the sender has left out.
    uint8_t temporalReference = 0;
    uint8_t sourceFormat = 0;
    bool keyFrame = false;
    /// Optional modes: motion beyond the edges, arithmetic coding, advanced prediction.
    uint8_t options = 0;

    /// None unless a picture begins here.
    static std::optional<PictureHeader> read(rtc::ByteSpan picture);
};

} // namespace qivmme::h263
