#include "rtc/media/devices/video/portrait/Canvas.h"

#include <libyuv/convert.h>
#include <libyuv/planar_functions.h>

#include <algorithm>
#include <cmath>

namespace qivmme {
namespace {

constexpr int BytesPerPixel = 4;
constexpr uint32_t Opaque = 0xFF000000;

uint32_t mix(uint32_t from, uint32_t to, float share) {
    uint32_t result = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        const auto a = static_cast<float>(from >> shift & 0xFF);
        const auto b = static_cast<float>(to >> shift & 0xFF);
        result |= static_cast<uint32_t>(std::lrint(a + (b - a) * share)) << shift;
    }
    return result;
}

int rounded(float value) {
    return static_cast<int>(std::lrint(value));
}

} // namespace

Canvas::Canvas(Rect area, float scale)
    : _area(area), _scale(scale), _width(rounded(area.width * scale)), _height(rounded(area.height * scale)),
      _pixels(static_cast<size_t>(_width * _height)) {}

int Canvas::pixelX(float x) const {
    return rounded((x - _area.left) * _scale);
}

int Canvas::pixelY(float y) const {
    return rounded((y - _area.top) * _scale);
}

void Canvas::blend(int x, int y, uint32_t colour, float coverage) {
    if (coverage <= 0 || x < 0 || y < 0 || x >= _width || y >= _height)
        return;
    const float share = std::min(coverage, 1.F) * static_cast<float>(colour >> 24) / 255;
    uint32_t& pixel = _pixels[static_cast<size_t>(y * _width + x)];
    pixel = share >= 1 ? colour : mix(pixel, colour | Opaque, share);
}

void Canvas::fill(Rect bounds, uint32_t colour, const std::function<float(float, float)>& distance) {
    const int right = std::min(pixelX(bounds.left + bounds.width) + 1, _width);
    const int bottom = std::min(pixelY(bounds.top + bounds.height) + 1, _height);
    for (int y = std::max(pixelY(bounds.top) - 1, 0); y < bottom; ++y) {
        const float sceneY = _area.top + (static_cast<float>(y) + .5F) / _scale;
        for (int x = std::max(pixelX(bounds.left) - 1, 0); x < right; ++x)
            blend(x, y, colour, .5F - _scale * distance(_area.left + (static_cast<float>(x) + .5F) / _scale, sceneY));
    }
}

void Canvas::gradient(uint32_t topColour, uint32_t bottomColour) {
    for (int y = 0; y < _height; ++y) {
        const uint32_t colour = mix(topColour, bottomColour, static_cast<float>(y) / static_cast<float>(_height));
        std::fill_n(&_pixels[static_cast<size_t>(y * _width)], _width, colour);
    }
}

void Canvas::roundedRect(Rect rect, float radius, uint32_t colour) {
    fill(rect, colour, [&](float x, float y) {
        const float beyondX = std::abs(x - rect.left - rect.width / 2) - rect.width / 2 + radius;
        const float beyondY = std::abs(y - rect.top - rect.height / 2) - rect.height / 2 + radius;
        return (beyondX > 0 && beyondY > 0 ? std::hypot(beyondX, beyondY) : std::max(beyondX, beyondY)) - radius;
    });
}

void Canvas::ellipse(float x, float y, float radiusX, float radiusY, uint32_t colour, float turn) {
    const float reach = std::max(radiusX, radiusY);
    const float cosine = std::cos(turn);
    const float sine = std::sin(turn);
    fill({x - reach, y - reach, 2 * reach, 2 * reach}, colour, [&](float pointX, float pointY) {
        const float along = ((pointX - x) * cosine + (pointY - y) * sine) / radiusX;
        const float across = ((pointY - y) * cosine - (pointX - x) * sine) / radiusY;
        return (std::sqrt(along * along + across * across) - 1) * std::min(radiusX, radiusY);
    });
}

void Canvas::arc(float x, float y, float radius, float spread, float thickness, uint32_t colour) {
    const float size = std::abs(radius);
    const float reach = size + thickness;
    fill({x - reach, y - reach, 2 * reach, 2 * reach}, colour, [&](float pointX, float pointY) {
        const float across = std::abs(pointX - x);
        const float down = radius > 0 ? pointY - y : y - pointY;
        const float angle = std::min(std::atan2(across, down), spread);
        return std::hypot(across - size * std::sin(angle), down - size * std::cos(angle)) - thickness / 2;
    });
}

void Canvas::mask(const Mask& mask, float x, float y, uint32_t colour) {
    const int left = pixelX(x) - mask.width / 2;
    const int top = pixelY(y) - mask.height / 2;
    auto coverage = mask.coverage.begin();
    for (int row = 0; row < mask.height; ++row) {
        for (int column = 0; column < mask.width; ++column)
            blend(left + column, top + row, colour, static_cast<float>(*coverage++) / 255);
    }
}

void Canvas::overlay(const Canvas& layer, float moveX, float moveY) {
    const int layerX = pixelX(layer._area.left + moveX);
    const int layerY = pixelY(layer._area.top + moveY);
    const int left = std::max(layerX, 0);
    const int top = std::max(layerY, 0);
    const int width = std::min(layerX + layer._width, _width) - left;
    const int height = std::min(layerY + layer._height, _height) - top;
    if (width < 1 || height < 1)
        return;
    const auto* from = reinterpret_cast<const uint8_t*>(
        &layer._pixels[static_cast<size_t>((top - layerY) * layer._width + left - layerX)]);
    auto* to = reinterpret_cast<uint8_t*>(&_pixels[static_cast<size_t>(top * _width + left)]);
    libyuv::ARGBBlend(from, layer._width * BytesPerPixel, to, _width * BytesPerPixel, to, _width * BytesPerPixel, width,
                      height);
}

I420Frame Canvas::toFrame() const {
    I420Frame frame(_width, _height);
    const auto [y, u, v] = frame.edit();
    libyuv::ARGBToI420(reinterpret_cast<const uint8_t*>(_pixels.data()), _width * BytesPerPixel, y, frame.strideY(), u,
                       frame.strideUV(), v, frame.strideUV(), _width, _height);
    return frame;
}

} // namespace qivmme
