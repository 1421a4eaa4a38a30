#pragma once

#include "rtc/media/devices/video/I420Frame.h"

#include <functional>

namespace qivmme {

/// A picture with transparency and a few smooth-edged shapes to draw on it. It covers a rectangle of a scene; all
/// places and lengths are in the scene's units, of which one is `scale` pixels. Colours are 0xAARRGGBB.
class Canvas {
public:
    struct Rect {
        float left, top, width, height;
    };
    /// Coverage from 0 to 255, row by row, in pixels.
    struct Mask {
        int width = 0;
        int height = 0;
        rtc::Bytes coverage;
    };

    /// Transparent at first.
    Canvas(Rect area, float scale);

    void gradient(uint32_t topColour, uint32_t bottomColour);
    void roundedRect(Rect rect, float radius, uint32_t colour);
    /// `turn` is in radians, clockwise.
    void ellipse(float x, float y, float radiusX, float radiusY, uint32_t colour, float turn = 0);
    /// The part of a circle's line that reaches `spread` radians to either side of its lowest point; a negative
    /// `radius` gives the same around its highest point.
    void arc(float x, float y, float radius, float spread, float thickness, uint32_t colour);
    /// With its middle at the place given.
    void mask(const Mask& mask, float x, float y, uint32_t colour);
    /// Lays another canvas of the same scale over this one, moved from its own place by the distance given.
    void overlay(const Canvas& layer, float moveX, float moveY);

    I420Frame toFrame() const;

private:
    /// `distance` tells how far a point lies outside the shape.
    void fill(Rect bounds, uint32_t colour, const std::function<float(float x, float y)>& distance);
    void blend(int x, int y, uint32_t colour, float coverage);
    int pixelX(float x) const;
    int pixelY(float y) const;

    Rect _area;
    float _scale;
    int _width;
    int _height;
    std::vector<uint32_t> _pixels; ///< with the alpha multiplied in
};

} // namespace qivmme
