#include "rtc/mvd/core/RecordOverlay.h"

#include <libyuv/convert.h>

namespace rtc::mvd {
namespace {

int half(int side) {
    return (side + 1) / 2;
}

void blend(uint8_t& sample, uint8_t overlay, uint8_t alpha) {
    sample = static_cast<uint8_t>(((255 - alpha) * sample + overlay * alpha) / 255);
}

} // namespace

std::optional<RecordOverlay> RecordOverlay::fromRgba(ByteSpan rgba, int width, int height) {
    if (width <= 0 || height <= 0 || rgba.size() / 4 / width < static_cast<size_t>(height))
        return std::nullopt;
    const size_t pixels = static_cast<size_t>(width) * height;
    const size_t chromaSize = static_cast<size_t>(half(width)) * half(height);

    RecordOverlay overlay(width, height);
    overlay._i420.resize(pixels + 2 * chromaSize);
    uint8_t* const y = overlay._i420.data();
    // The library names formats by the order within a little-endian word.
    if (libyuv::ABGRToI420(rgba.data(), 4 * width, y, width, y + pixels, half(width), y + pixels + chromaSize,
                           half(width), width, height) != 0)
        return std::nullopt;
    for (size_t pixel = 0; pixel < pixels; ++pixel)
        overlay._alpha.push_back(rgba[4 * pixel + 3]);
    return overlay;
}

void RecordOverlay::blendInto(std::span<uint8_t> i420, int width, int height) const {
    if (width != _width || height != _height || i420.size() < _i420.size())
        return;
    const size_t pixels = _alpha.size();
    for (size_t pixel = 0; pixel < pixels; ++pixel)
        blend(i420[pixel], _i420[pixel], _alpha[pixel]);

    const size_t chromaSize = (_i420.size() - pixels) / 2;
    for (size_t row = 0; row < static_cast<size_t>(height / 2); ++row) {
        for (size_t column = 0; column < static_cast<size_t>(width / 2); ++column) {
            const uint8_t alpha = _alpha[2 * row * width + 2 * column];
            const size_t u = pixels + row * half(width) + column;
            blend(i420[u], _i420[u], alpha);
            blend(i420[u + chromaSize], _i420[u + chromaSize], alpha);
        }
    }
}

} // namespace rtc::mvd
