#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <memory>

namespace qivmme {

/// A picture in planar YUV 4:2:0 (BT.601, limited range). Copies share the pixels and have attributes of their own, so
/// a frame is passed by value and kept as long as one likes, on any thread. The planes Y, U and V lie one after the
/// other without padding.
class I420Frame {
public:
    static constexpr int MaxSide = 8192;

    struct Planes {
        uint8_t* y;
        uint8_t* u;
        uint8_t* v;
    };

    /// No picture.
    I420Frame() = default;
    /// Its pixels are yet to be written. No picture unless both sides are from 1 to MaxSide.
    I420Frame(int width, int height);

    static I420Frame black(int width, int height);
    /// No picture unless `bytes` has exactly the length that the size asks for.
    static I420Frame copyOf(rtc::ByteSpan bytes, int width, int height);
    /// Of planes whose lines are so far apart, as a decoder gives them. No picture for a size that it can't have.
    static I420Frame copyOf(const Planes& from, int strideY, int strideUV, int width, int height);

    explicit operator bool() const { return _pixels != nullptr; }

    int width() const { return _width; }
    int height() const { return _height; }
    int chromaWidth() const { return (_width + 1) / 2; }
    int chromaHeight() const { return (_height + 1) / 2; }
    int strideY() const { return _width; }
    int strideUV() const { return chromaWidth(); }

    const uint8_t* y() const { return _pixels.get(); }
    const uint8_t* u() const { return y() + lumaSize(); }
    const uint8_t* v() const { return u() + chromaSize(); }
    rtc::ByteSpan bytes() const { return {y(), lumaSize() + 2 * chromaSize()}; }

    /// The planes for writing. Pixels that a copy shares are copied first, so nobody else sees the change.
    Planes edit();

    // These keep the attributes, and share the pixels when there is nothing to do.
    /// The given part, stretched to the given size. The part is moved to even coordinates and cut at the edges.
    I420Frame cropped(int left, int top, int partWidth, int partHeight, int width, int height) const;
    /// The whole picture, stretched.
    I420Frame scaled(int width, int height) const;
    /// The largest middle part that has the proportions of the given size, at that size.
    I420Frame filling(int width, int height) const;
    /// Turned by its `rotation`, which becomes 0.
    I420Frame upright() const;

    /// Draws `picture` over this one with its top left corner at the even place given; what sticks out is cut.
    void paste(const I420Frame& picture, int left, int top);

    int64_t captureTimeMs = 0; ///< on the stack's monotonic clock
    int rotation = 0;          ///< 0, 90, 180 or 270: how far to turn it clockwise for showing
    bool backCamera = false;
    bool mirrored = false; ///< to be shown as in a mirror; only the local preview is

private:
    size_t lumaSize() const { return static_cast<size_t>(_width) * static_cast<size_t>(_height); }
    size_t chromaSize() const { return static_cast<size_t>(chromaWidth()) * static_cast<size_t>(chromaHeight()); }
    /// New pixels, the same attributes.
    I420Frame sibling(int width, int height) const;

    std::shared_ptr<uint8_t[]> _pixels;
    int _width = 0;
    int _height = 0;
};

} // namespace qivmme
