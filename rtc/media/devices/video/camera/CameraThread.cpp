#include "rtc/media/devices/video/camera/CameraThread.h"

#include "rtc/media/api/Trace.h"
#include "rtc/media/devices/video/VideoSources.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <condition_variable>
#include <mutex>

namespace qivmme {
namespace {

constexpr std::chrono::milliseconds SearchInterval{500};
/// Some drivers say nothing when a camera stops filming, as after the machine has slept. It is opened anew then.
constexpr int64_t HangsAfterMs = 5000;

} // namespace

CameraThread::CameraThread(std::unique_ptr<CameraDevice> device, MdlVideoFormat format, Sides sides)
    : _device(std::move(device)), _format(format), _sides(sides),
      _thread([this](const std::stop_token& stop) { run(stop); }) {}

void CameraThread::run(const std::stop_token& stop) {
    pthread_setname_np(pthread_self(), "camera");
    rtc::Stopwatch sincePicture;
    while (!stop.stop_requested()) {
        const std::optional<I420Frame> frame = _device->read();
        if (frame && *frame) {
            sincePicture.restart();
            deliver(*frame);
        } else if (!frame || sincePicture.elapsed() >= HangsAfterMs) {
            awaitDevice(stop);
            sincePicture.restart();
        }
    }
}

void CameraThread::deliver(I420Frame frame) const {
    if (_sides.back) {
        I420Frame fromBack = frame;
        fromBack.backCamera = true;
        inputFrame(MdlVideoBackCamera, std::move(fromBack));
    }
    if (_sides.front) {
        frame.mirrored = _device->filmsItsUser();
        inputFrame(MdlVideoFrontCamera, std::move(frame));
    }
}

void CameraThread::awaitDevice(const std::stop_token& stop) {
    Trace::add(TraceWarning, TraceModule::VideoDevice, -1, "The camera is gone; waiting for it to come back");
    _device.reset();
    std::mutex mutex;
    std::condition_variable_any stopped;
    std::unique_lock lock(mutex);
    while (!_device) {
        if (stopped.wait_for(lock, stop, SearchInterval, [&] { return stop.stop_requested(); }))
            return;
        // It may come back under another path.
        if (const auto choice = CameraChoice::find(!_sides.front))
            _device = choice->open(_format);
    }
    Trace::add(TraceWarning, TraceModule::VideoDevice, -1, "The camera is back");
}

} // namespace qivmme
