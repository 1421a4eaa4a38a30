#include "rtc/media/devices/video/camera/TestCamera.h"

#include "rtc/src/toolbox/Setting.h"

#include <thread>

namespace qivmme {

using namespace std::chrono_literals;

std::vector<MdlVideoFormat> TestCamera::formats() {
    return {{320, 240, 30}, {640, 360, 30}, {640, 480, 30}, {800, 600, 30}, {1280, 720, 30}};
}

TestCamera::TestCamera(std::string name, MdlVideoFormat format, bool backCamera)
    : _portrait(std::move(name), format.width, format.height, backCamera),
      _interval(Clock::duration(1s) / format.frameRate) {
    if (rtc::setting("media.camera_grain") == "true")
        _grain.emplace(format.width, format.height);
}

std::optional<I420Frame> TestCamera::read() {
    std::this_thread::sleep_until(_due);
    const Clock::time_point now = Clock::now();
    // Pictures that were missed are not made up for.
    _due += ((now - _due) / _interval + 1) * _interval;
    I420Frame frame = _portrait.frameAt(std::chrono::duration<double>(now - _start).count());
    if (_grain)
        _grain->addTo(frame);
    return frame;
}

} // namespace qivmme
