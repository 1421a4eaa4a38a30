#include "rtc/media/devices/video/camera/CameraChoice.h"

#include "rtc/media/devices/video/camera/TestCamera.h"
#include "rtc/media/devices/video/camera/V4l2Camera.h"
#include "rtc/src/toolbox/Setting.h"

namespace qivmme {

std::vector<CameraChoice> CameraChoice::frontAndBack() {
    constexpr std::string_view TestPrefix = "test:";
    const std::string wanted = rtc::setting("media.camera");
    if (wanted == "none")
        return {};
    if (wanted.starts_with(TestPrefix)) {
        CameraChoice front;
        front._testName = wanted.substr(TestPrefix.size());
        front._formats = TestCamera::formats();
        CameraChoice back = front;
        back._testBack = true;
        return {front, back};
    }
    std::vector<CameraChoice> found;
    for (const std::string& path : wanted.empty() ? V4l2System::current()->nodes() : std::vector{wanted}) {
        const V4l2Camera camera(path);
        CameraChoice choice;
        choice._path = path;
        choice._formats = camera.formats();
        if (!choice._formats.empty() && !(wanted.empty() && camera.dependsOnOthers()))
            found.push_back(choice);
    }
    if (found.size() == 1)
        found.push_back(found.front());
    return found;
}

std::optional<CameraChoice> CameraChoice::find(bool back) {
    const std::vector<CameraChoice> found = frontAndBack();
    return found.empty() ? std::nullopt : std::optional(found[back]);
}

std::unique_ptr<CameraDevice> CameraChoice::open(MdlVideoFormat format) const {
    if (_path.empty())
        return std::make_unique<TestCamera>(_testName, format, _testBack);
    auto camera = std::make_unique<V4l2Camera>(_path);
    return camera->start(format) ? std::move(camera) : nullptr;
}

} // namespace qivmme
