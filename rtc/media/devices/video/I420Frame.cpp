#include "rtc/media/devices/video/I420Frame.h"

#include <libyuv/planar_functions.h>
#include <libyuv/rotate.h>
#include <libyuv/scale.h>

#include <algorithm>

namespace qivmme {

I420Frame::I420Frame(int width, int height) {
    if (width < 1 || height < 1 || width > MaxSide || height > MaxSide)
        return;
    _width = width;
    _height = height;
    _pixels.reset(new uint8_t[lumaSize() + 2 * chromaSize()]);
}

I420Frame I420Frame::black(int width, int height) {
    I420Frame frame(width, height);
    const Planes planes = frame.edit();
    std::fill_n(planes.y, frame.lumaSize(), 16);
    std::fill_n(planes.u, 2 * frame.chromaSize(), 128);
    return frame;
}

I420Frame I420Frame::copyOf(rtc::ByteSpan bytes, int width, int height) {
    I420Frame frame(width, height);
    if (bytes.size() != frame.bytes().size())
        return {};
    std::ranges::copy(bytes, frame.edit().y);
    return frame;
}

I420Frame I420Frame::copyOf(const Planes& from, int strideY, int strideUV, int width, int height) {
    I420Frame frame(width, height);
    if (!frame)
        return {};
    const Planes to = frame.edit();
    libyuv::I420Copy(from.y, strideY, from.u, strideUV, from.v, strideUV, to.y, frame.strideY(), to.u, frame.strideUV(),
                     to.v, frame.strideUV(), width, height);
    return frame;
}

I420Frame::Planes I420Frame::edit() {
    // Counted on a copy: taking a reference orders us after the thread that has just let go of its own.
    if (std::shared_ptr(_pixels).use_count() > 2) {
        I420Frame own = sibling(_width, _height);
        std::ranges::copy(bytes(), own._pixels.get());
        *this = std::move(own);
    }
    uint8_t* const luma = _pixels.get();
    return {luma, luma + lumaSize(), luma + lumaSize() + chromaSize()};
}

I420Frame I420Frame::sibling(int width, int height) const {
    I420Frame frame(width, height);
    frame.captureTimeMs = captureTimeMs;
    frame.rotation = rotation;
    frame.backCamera = backCamera;
    frame.mirrored = mirrored;
    return frame;
}

I420Frame I420Frame::cropped(int left, int top, int partWidth, int partHeight, int width, int height) const {
    if (!*this)
        return {};
    left = std::clamp(left, 0, _width - 1) & ~1;
    top = std::clamp(top, 0, _height - 1) & ~1;
    partWidth = std::clamp(partWidth, 1, _width - left);
    partHeight = std::clamp(partHeight, 1, _height - top);
    if (partWidth == _width && partHeight == _height && width == _width && height == _height)
        return *this;

    I420Frame result = sibling(width, height);
    if (!result)
        return {};
    const Planes to = result.edit();
    const int lumaStart = top * strideY() + left;
    const int chromaStart = top / 2 * strideUV() + left / 2;
    libyuv::I420Scale(y() + lumaStart, strideY(), u() + chromaStart, strideUV(), v() + chromaStart, strideUV(),
                      partWidth, partHeight, to.y, result.strideY(), to.u, result.strideUV(), to.v, result.strideUV(),
                      width, height, libyuv::kFilterBox);
    return result;
}

I420Frame I420Frame::scaled(int width, int height) const {
    return cropped(0, 0, _width, _height, width, height);
}

I420Frame I420Frame::filling(int width, int height) const {
    if (width < 1 || height < 1 || width > MaxSide || height > MaxSide)
        return {};
    const int partWidth = std::min(_width, _height * width / height);
    const int partHeight = std::min(_height, _width * height / width);
    return cropped((_width - partWidth) / 2, (_height - partHeight) / 2, partWidth, partHeight, width, height);
}

I420Frame I420Frame::upright() const {
    const bool onItsSide = rotation == 90 || rotation == 270;
    if (!*this || (!onItsSide && rotation != 180))
        return *this;
    I420Frame result = onItsSide ? sibling(_height, _width) : sibling(_width, _height);
    const Planes to = result.edit();
    libyuv::I420Rotate(y(), strideY(), u(), strideUV(), v(), strideUV(), to.y, result.strideY(), to.u,
                       result.strideUV(), to.v, result.strideUV(), _width, _height,
                       static_cast<libyuv::RotationMode>(rotation));
    result.rotation = 0;
    return result;
}

void I420Frame::paste(const I420Frame& picture, int left, int top) {
    left = std::max(left, 0) & ~1;
    top = std::max(top, 0) & ~1;
    const int width = std::min(picture.width(), _width - left);
    const int height = std::min(picture.height(), _height - top);
    if (width < 1 || height < 1)
        return;
    const Planes to = edit();
    const int lumaStart = top * strideY() + left;
    const int chromaStart = top / 2 * strideUV() + left / 2;
    libyuv::I420Copy(picture.y(), picture.strideY(), picture.u(), picture.strideUV(), picture.v(), picture.strideUV(),
                     to.y + lumaStart, strideY(), to.u + chromaStart, strideUV(), to.v + chromaStart, strideUV(), width,
                     height);
}

} // namespace qivmme
