#include "rtc/media/devices/video/portrait/Portrait.h"

#include "rtc/media/devices/video/portrait/Lettering.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace qivmme {
namespace {

// The scene is 640 units wide, and its origin is the middle of the picture.
constexpr float SceneWidth = 640;
constexpr float StampCell = 16;
constexpr float StampLeft = -232; // its changing cells lie just outside the part that an upright phone shows
constexpr float StampTop = -144;

constexpr uint32_t White = 0xFFFFFFFF;
constexpr uint32_t Ink = 0xFF33272A;
constexpr uint32_t Lips = 0xFFB5484D;
constexpr uint32_t Shade = 0x22602010;

struct Looks {
    uint32_t wallTop, wallBottom, shirt, hair, skin;
    bool longHair;
};

Looks looksOf(std::string_view name) {
    constexpr std::array<Looks, 6> All{{
        {0xFFF6E9D7, 0xFFE6CFB2, 0xFF2F6F8F, 0xFF3A2A26, 0xFFF7D2B4, true},
        {0xFFDDECF3, 0xFFB9D3E0, 0xFFC8584B, 0xFF23232B, 0xFFF1C6A3, false},
        {0xFFE6F0DE, 0xFFC3D8B8, 0xFF5A4E8C, 0xFF5B3A29, 0xFFF9D9C0, true},
        {0xFFF3E4E6, 0xFFDFC2C8, 0xFF2E7D6B, 0xFF2B2220, 0xFFEBBD98, false},
        {0xFFE8E6F5, 0xFFC8C5E3, 0xFFC77B2B, 0xFF2A2230, 0xFFF6CFB0, true},
        {0xFFF5F0D8, 0xFFE0D6A8, 0xFF39508A, 0xFF4A3526, 0xFFF3CAA8, false},
    }};
    return All[(FrameStamp::now(name).owner >> 1) % All.size()];
}

void drawPlant(Canvas& room, float x, float y) {
    for (const float turn : {-1.F, 1.F, -.5F, .5F, 0.F}) {
        const uint32_t green = std::abs(turn) == .5F ? 0xFF6FAE7B : 0xFF4E9363;
        room.ellipse(x + 38 * std::sin(turn), y - 36 - 38 * std::cos(turn), 11, 36, green, turn);
    }
    room.roundedRect({x - 22, y - 42, 44, 42}, 9, 0xFFD98962);
}

Canvas drawRoom(const Looks& looks, float height, float scale, bool backCamera) {
    Canvas room({-SceneWidth / 2, -height / 2, SceneWidth, height}, scale);
    if (backCamera)
        room.gradient(0xFFCFE8FF, 0xFFFFE9C9);
    else
        room.gradient(looks.wallTop, looks.wallBottom);

    const Canvas::Rect mount{StampLeft - StampCell, StampTop - StampCell, (FrameStamp::Columns + 2) * StampCell,
                             (FrameStamp::Rows + 2) * StampCell};
    room.roundedRect({mount.left + 3, mount.top + 4, mount.width, mount.height}, 5, Shade);
    room.roundedRect(mount, 5, 0xFFFBFAF6);

    room.roundedRect({130, 10, 170, 9}, 3, 0xFFB58B63);
    drawPlant(room, 180, 10);
    room.roundedRect({228, -52, 15, 62}, 2, 0xFF6C8EBF);
    room.roundedRect({245, -60, 13, 70}, 2, 0xFFE3B04B);
    room.roundedRect({260, -46, 17, 56}, 2, 0xFFCF6A63);
    return room;
}

Canvas drawBody(const Looks& looks, std::string_view name, float height, float scale) {
    const float bottom = std::max(height / 2 + 10, 120.F);
    Canvas body({-130, -90, 260, bottom + 90}, scale);
    if (looks.longHair)
        body.roundedRect({-66, -80, 132, 140}, 44, looks.hair);
    body.roundedRect({-116, 46, 232, bottom + 80}, 72, looks.shirt);
    body.ellipse(0, 48, 34, 26, White);
    body.roundedRect({-21, 0, 42, 66}, 21, looks.skin);
    body.ellipse(0, 18, 21, 17, Shade);

    const Canvas::Mask text = lettering(name, static_cast<int>(17 * scale));
    if (text.width > 0) {
        const float width = static_cast<float>(text.width) / scale + 24;
        body.roundedRect({-width / 2, 82, width, 28}, 14, 0xE6FFFFFF);
        body.mask(text, 0, 96, Ink);
    }
    return body;
}

Canvas drawHead(const Looks& looks, float scale) {
    Canvas head({-72, -126, 144, 156}, scale);
    head.ellipse(0, -60, 63, 60, looks.hair);
    for (const float side : {-1.F, 1.F})
        head.ellipse(side * 53, -34, 9, 13, looks.skin);
    head.ellipse(0, -40, 52, 62, looks.skin);
    head.ellipse(-20, -88, 42, 21, looks.hair, -.45F);
    head.ellipse(31, -86, 31, 16, looks.hair, .75F);
    for (const float side : {-1.F, 1.F}) {
        head.arc(side * 21, -37, -18, .5F, 3, looks.hair);
        head.ellipse(side * 32, -17, 10, 7, 0x38F0645A);
    }
    head.arc(0, -25, 6, .9F, 2, 0x55A0522D);
    return head;
}

void drawFace(Canvas& scene, float x, float y, double seconds) {
    const bool blinks = std::fmod(seconds, 3.7) > 3.55;
    for (const float side : {-1.F, 1.F}) {
        if (blinks) {
            scene.arc(x + side * 21, y - 45, 9, .8F, 2.5F, Ink);
        } else {
            scene.ellipse(x + side * 21, y - 38, 5.5F, 7, Ink);
            scene.ellipse(x + side * 21 + 2, y - 41, 1.8F, 1.8F, White);
        }
    }
    const bool talks = std::fmod(seconds, 5) > 2;
    if (talks)
        scene.ellipse(x, y - 1, 11, 2.5F + 4.5F * static_cast<float>(std::abs(std::sin(seconds * 7))), Lips);
    else
        scene.arc(x, y - 18, 19, .75F, 3.5F, Lips);
}

} // namespace

Portrait::Portrait(std::string name, int width, int height, bool backCamera)
    : _name(std::move(name)), _scale(static_cast<float>(width) / SceneWidth),
      _room(drawRoom(looksOf(_name), static_cast<float>(height) / _scale, _scale, backCamera)),
      _body(drawBody(looksOf(_name), _name, static_cast<float>(height) / _scale, _scale)),
      _head(drawHead(looksOf(_name), _scale)) {}

I420Frame Portrait::frameAt(double seconds) const {
    return draw(seconds, FrameStamp::now(_name));
}

I420Frame Portrait::repeatableFrameAt(double seconds) const {
    FrameStamp stamp = FrameStamp::now(_name);
    stamp.timeMs = static_cast<uint32_t>(std::llround(seconds * 1000) % FrameStamp::Period);
    return draw(seconds, stamp);
}

I420Frame Portrait::draw(double seconds, const FrameStamp& stamp) const {
    // In whole pixels, so that the face moves with the head that it is drawn on.
    const auto swing = [&](float reach, double speed) {
        return std::round(reach * _scale * static_cast<float>(std::sin(seconds * speed))) / _scale;
    };
    const float bodyX = swing(7, .9);
    const float bodyY = swing(2, 1.7);
    const float headX = bodyX + swing(3, 1.3);
    const float headY = bodyY + swing(2, 2.3);

    Canvas scene = _room;
    scene.overlay(_body, bodyX, bodyY);
    scene.overlay(_head, headX, headY);
    drawFace(scene, headX, headY, seconds);

    I420Frame frame = scene.toFrame();
    const auto pixels = [&](float length) { return static_cast<int>(std::lrint(length * _scale)); };
    stamp.draw(frame, frame.width() / 2 + pixels(StampLeft), frame.height() / 2 + pixels(StampTop), pixels(StampCell));
    return frame;
}

} // namespace qivmme
