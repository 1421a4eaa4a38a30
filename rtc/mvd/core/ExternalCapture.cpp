#include "rtc/mvd/core/ExternalCapture.h"

#include "rtc/mvd/core/Log.h"

namespace rtc::mvd {

int ExternalCapture::start(int width, int height) {
    int id = NoCapture;
    if (failed(_capture.AllocateExternalCaptureDevice(id, _sink), "allocate exteranl capture device.",
               "ExtCaptureStart"))
        return ZOS_FAILED;
    _id = id;
    _capture.StartCapture(id, {.width = width, .height = height, .external = true});
    return ZOS_OK;
}

void ExternalCapture::stop() {
    if (isStarted())
        _capture.ReleaseCaptureDevice(_id);
    _id = NoCapture;
    _sink.reset();
}

int ExternalCapture::push(int width, int height, ByteSpan picture, uint32_t format, int64_t timeMs) {
    if (format != Rgb24 && format != I420)
        return mvdLog.failure("not support pixel format %d", format);
    const auto type = format == Rgb24 ? qivmme::RawVideoType::Rgb24 : qivmme::RawVideoType::I420;
    return Zos_Result(_sink->IncomingFrame(picture, width, height, type, timeMs) == 0);
}

} // namespace rtc::mvd
