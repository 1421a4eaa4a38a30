#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <optional>

namespace rtc::mvd {

/// A picture with transparency, such as a logo, that is laid over recorded frames of its own size.
class RecordOverlay {
public:
    /// Nothing unless `rgba` has four bytes for each pixel of a picture that is not empty.
    static std::optional<RecordOverlay> fromRgba(ByteSpan rgba, int width, int height);

    /// Leaves a frame of another size as it is.
    void blendInto(std::span<uint8_t> i420, int width, int height) const;

private:
    RecordOverlay(int width, int height) : _width(width), _height(height) {}

    int _width;
    int _height;
    Bytes _i420;
    Bytes _alpha;
};

} // namespace rtc::mvd
