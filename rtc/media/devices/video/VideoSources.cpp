#include "rtc/media/devices/video/VideoSources.h"

#include "rtc/media/devices/video/Listeners.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/toolbox/Stopwatch.h"

namespace qivmme {
namespace {

constexpr int BackFace = 2;

Listeners<VideoSourceSink*>& subscribers() {
    return rtc::immortal<Listeners<VideoSourceSink*>>();
}

bool inputCodedUnit(std::string_view source, rtc::ByteSpan bytes, int width, int height,
                    MdlVideoCaptureEncoder& encoder) {
    if (!isVideoName(source) || encoder.length() == 0 || encoder.length() > bytes.size())
        return false;
    const rtc::ByteSpan unit = bytes.first(encoder.length());
    subscribers().forEach(source, [&](VideoSourceSink* sink) { sink->onCodedUnit(unit, width, height, encoder); });
    return true;
}

} // namespace

bool inputFrame(std::string_view source, I420Frame frame) {
    if (!isVideoName(source) || !frame)
        return false;
    if (frame.captureTimeMs == 0)
        frame.captureTimeMs = rtc::monotonicMs();
    renderFrame(source, frame);
    frame.mirrored = false;
    subscribers().forEach(source, [&](VideoSourceSink* sink) { sink->onFrame(frame); });
    return true;
}

VideoSourceSubscription::VideoSourceSubscription(std::string_view source, VideoSourceSink& sink)
    : _id(isVideoName(source) ? subscribers().add(source, &sink) : 0) {}

VideoSourceSubscription::~VideoSourceSubscription() {
    subscribers().remove(_id);
}

} // namespace qivmme

int Mdl_VideoCaptureInput(std::string_view captureId, int face, int imageAngle, int captureOrientation, int width,
                          int height, rtc::ByteSpan bytes, MdlVideoCaptureEncoder* encoder) {
    if (encoder)
        return qivmme::inputCodedUnit(captureId, bytes, width, height, *encoder) ? 0 : -1;
    if (imageAngle % 90 != 0 || captureOrientation % 90 != 0)
        return -1;
    auto frame = qivmme::I420Frame::copyOf(bytes, width, height);
    frame.rotation = (imageAngle % 360 + captureOrientation % 360 + 720) % 360;
    frame.backCamera = face == qivmme::BackFace;
    return qivmme::inputFrame(captureId, std::move(frame)) ? 0 : -1;
}
