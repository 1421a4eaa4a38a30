#pragma once

#include "rtc/media/devices/video/camera/CameraDevice.h"
#include "rtc/media/devices/video/portrait/Grain.h"
#include "rtc/media/devices/video/portrait/Portrait.h"

#include <chrono>

namespace qivmme {

/// Films a Portrait, with a webcam's noise if the setting media.camera_grain is "true". Like any camera it keeps the
/// pace of real time, whatever a test does to the stack's clock.
class TestCamera : public CameraDevice {
public:
    static std::vector<MdlVideoFormat> formats();

    TestCamera(std::string name, MdlVideoFormat format, bool backCamera);

    std::optional<I420Frame> read() override;
    bool filmsItsUser() const override { return false; }

private:
    using Clock = std::chrono::steady_clock;

    const Portrait _portrait;
    std::optional<Grain> _grain;
    const Clock::duration _interval;
    const Clock::time_point _start = Clock::now();
    Clock::time_point _due = _start;
};

} // namespace qivmme
