#pragma once

#include "rtc/media/devices/video/camera/CameraChoice.h"

#include <thread>

namespace qivmme {

/// Reads one device, and feeds the front source, the back source or both with its pictures. When the device is gone, or
/// hangs, it looks for one until there is one again.
class CameraThread {
public:
    struct Sides {
        bool front = false;
        bool back = false;
    };

    CameraThread(std::unique_ptr<CameraDevice> device, MdlVideoFormat format, Sides sides);
    /// Waits for the picture in hand and turns the camera off.
    ~CameraThread() = default;

private:
    void run(const std::stop_token& stop);
    void deliver(I420Frame frame) const;
    void awaitDevice(const std::stop_token& stop);

    std::unique_ptr<CameraDevice> _device;
    const MdlVideoFormat _format;
    const Sides _sides;
    std::jthread _thread;
};

} // namespace qivmme
