#include "rtc/media/video/Capture.h"

#include "rtc/media/video/picture/PictureFile.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <cmath>

namespace qivmme {
namespace {

constexpr float MinClippingScale = 0.25f;

/// Not-a-number gives `low`.
float within(float value, float low, float high) {
    return std::fmin(std::fmax(value, low), high);
}

I420Frame clipped(const I420Frame& frame, const Clipping& clipping) {
    const auto share = [](float part, int side) { return static_cast<int>(part * static_cast<float>(side)); };
    return frame.cropped(share(clipping.x, frame.width()), share(clipping.y, frame.height()),
                         share(clipping.scale, frame.width()), share(clipping.scale, frame.height()), frame.width(),
                         frame.height());
}

} // namespace

bool Capture::start() {
    if (_input.isSet())
        return false;
    _state.lock()->countedSinceMs.reset();
    _input.set(this);
    if (!_name.empty())
        _subscription.emplace(_name, static_cast<VideoSourceSink&>(*this));
    return true;
}

void Capture::stop() {
    _subscription.reset();
    _input.set(nullptr);
}

Clipping Capture::setClipping(Clipping clipping, bool announce) {
    clipping.scale = within(clipping.scale, MinClippingScale, 1);
    clipping.x = within(clipping.x, 0, 1 - clipping.scale);
    clipping.y = within(clipping.y, 0, 1 - clipping.scale);
    const auto state = _state.lock();
    state->announcesClipping = announce;
    return state->clipping = clipping;
}

int Capture::IncomingFrame(rtc::ByteSpan bytes, int width, int height, RawVideoType type, int64_t captureTimeMs) {
    I420Frame frame = type == RawVideoType::I420    ? I420Frame::copyOf(bytes, width, height)
                      : type == RawVideoType::Rgb24 ? fromRgb24(bytes, width, height)
                                                    : I420Frame();
    frame.captureTimeMs = captureTimeMs != 0 ? captureTimeMs : rtc::monotonicMs();
    return frame && _input.call([&](Capture&) { onFrame(frame); }) ? 0 : -1;
}

void Capture::onFrame(const I420Frame& frame) {
    const State state = *_state.lock();
    Picture picture{state.clipping == Clipping{} ? frame : clipped(frame, state.clipping), state.announcesClipping};
    picture.frame.rotation = (frame.rotation + state.rotation) % 360;
    picture.frame.mirrored = false;
    if (picture.frame)
        _pictures.deliver(picture);
    count(frame.width(), frame.height());
}

void Capture::onCodedUnit(rtc::ByteSpan unit, int width, int height, MdlVideoCaptureEncoder& description) {
    _pictures.deliver(unit, description);
    if (description.endsPicture())
        count(width, height);
}

void Capture::count(int width, int height) {
    const int64_t nowMs = rtc::monotonicMs();
    bool resized = false;
    std::optional<int> frameRate;
    {
        const auto state = _state.lock();
        resized = std::exchange(state->size, {width, height}) != std::pair(width, height);
        const int64_t passedMs = nowMs - state->countedSinceMs.value_or(nowMs);
        ++state->frames;
        if (passedMs >= 1000)
            frameRate = static_cast<int>((state->frames * 1000 + passedMs / 2) / passedMs);
        if (frameRate || !state->countedSinceMs) {
            state->frames = 0;
            state->countedSinceMs = nowMs;
        }
    }
    _observer.call([&](ViECaptureObserver& observer) {
        if (resized)
            observer.onCaptureSize(_id, width, height);
        if (frameRate)
            observer.onCaptureFrameRate(_id, *frameRate);
    });
}

} // namespace qivmme
