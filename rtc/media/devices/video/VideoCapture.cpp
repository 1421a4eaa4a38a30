#include "rtc/media/api/Trace.h"
#include "rtc/media/devices/video/camera/CameraThread.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/toolbox/Threads.h"

#include <array>
#include <mutex>

namespace qivmme {
namespace {

/// The front and the back camera. A device can be opened only once, so while one device is both, one thread feeds both.
class Cameras {
public:
    bool start(bool back, MdlVideoFormat format) {
        const std::lock_guard lock(_mutex);
        Camera& camera = _cameras[back];
        Camera& other = _cameras[!back];
        if (camera.choice)
            return true;
        camera.choice = CameraChoice::find(back);
        camera.format = format;
        const bool shared = camera.choice && camera.choice == other.choice;
        if (shared)
            other.thread.reset();
        if (camera.choice && turnOn(camera, {!back || shared, back || shared}))
            return true;
        camera.choice.reset();
        if (shared)
            turnOnAlone(!back);
        return false;
    }

    void stop(bool back) {
        const std::lock_guard lock(_mutex);
        const bool shared = _cameras[back].choice && _cameras[back].choice == _cameras[!back].choice;
        _cameras[back] = {};
        if (shared)
            turnOnAlone(!back);
    }

    bool isStarted(bool back) {
        const std::lock_guard lock(_mutex);
        return _cameras[back].choice.has_value();
    }

private:
    struct Camera {
        std::optional<CameraChoice> choice; ///< while it is started
        MdlVideoFormat format;
        std::unique_ptr<CameraThread> thread;
    };

    static bool turnOn(Camera& camera, CameraThread::Sides sides) {
        camera.thread.reset();
        if (auto device = camera.choice->open(camera.format))
            camera.thread = rtc::unlessOutOfThreads(
                [&] { return std::make_unique<CameraThread>(std::move(device), camera.format, sides); });
        return camera.thread != nullptr;
    }

    void turnOnAlone(bool back) {
        if (!turnOn(_cameras[back], {!back, back}))
            _cameras[back] = {};
    }

    std::mutex _mutex; ///< never taken on a frame's way
    std::array<Camera, 2> _cameras;
};

Cameras& cameras() {
    return rtc::immortal<Cameras>();
}

bool isCamera(std::string_view id) {
    return id == MdlVideoFrontCamera || id == MdlVideoBackCamera;
}

bool isSane(const MdlVideoFormat& format) {
    const auto isSide = [](int length) { return length >= 16 && length <= I420Frame::MaxSide; };
    return isSide(format.width) && isSide(format.height) && format.frameRate >= 1 && format.frameRate <= 240;
}

} // namespace
} // namespace qivmme

using namespace qivmme;

std::vector<MdlVideoCamera> Mdl_VideoCameras() {
    const std::vector<CameraChoice> found = CameraChoice::frontAndBack();
    if (found.empty())
        return {};
    return {{"front camera", std::string(MdlVideoFrontCamera), false, 0, found[0].formats()},
            {"back camera", std::string(MdlVideoBackCamera), true, 0, found[1].formats()}};
}

int Mdl_VideoCaptureStart(std::string_view cameraId, int width, int height, int frameRate) {
    const MdlVideoFormat format{width, height, frameRate};
    if (isCamera(cameraId) && isSane(format) && cameras().start(cameraId == MdlVideoBackCamera, format))
        return 0;
    Trace::add(TraceError, TraceModule::VideoDevice, -1, "Can't start %.*s at %dx%d, %d fps",
               static_cast<int>(cameraId.size()), cameraId.data(), width, height, frameRate);
    return -1;
}

int Mdl_VideoCaptureStop(std::string_view cameraId) {
    if (!isCamera(cameraId))
        return -1;
    cameras().stop(cameraId == MdlVideoBackCamera);
    return 0;
}

bool Mdl_VideoCaptureIsStarted(std::string_view cameraId) {
    return isCamera(cameraId) && cameras().isStarted(cameraId == MdlVideoBackCamera);
}
