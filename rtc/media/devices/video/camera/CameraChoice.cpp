#include "rtc/media/devices/video/camera/CameraChoice.h"

#include "rtc/media/devices/video/camera/TestCamera.h"
#include "rtc/media/devices/video/camera/V4l2Camera.h"
#include "rtc/src/toolbox/Setting.h"

namespace qivmme {

std::optional<CameraChoice> CameraChoice::find(bool back) {
    constexpr std::string_view TestPrefix = "test:";
    const std::string wanted = rtc::setting("media.camera");
    if (wanted == "none")
        return std::nullopt;
    CameraChoice choice;
    if (wanted.starts_with(TestPrefix)) {
        choice._testName = wanted.substr(TestPrefix.size());
        choice._testBack = back;
        return choice;
    }
    std::vector<std::string> paths = wanted.empty() ? V4l2System::current()->nodes() : std::vector{wanted};
    std::erase_if(paths, [&](const std::string& path) {
        const V4l2Camera camera(path);
        return camera.formats().empty() || (wanted.empty() && camera.dependsOnOthers());
    });
    if (paths.empty())
        return std::nullopt;
    choice._path = paths[back && paths.size() > 1 ? 1 : 0];
    return choice;
}

std::vector<MdlVideoFormat> CameraChoice::formats() const {
    return _path.empty() ? TestCamera::formats() : V4l2Camera(_path).formats();
}

std::unique_ptr<CameraDevice> CameraChoice::open(MdlVideoFormat format) const {
    if (_path.empty())
        return std::make_unique<TestCamera>(_testName, format, _testBack);
    auto camera = std::make_unique<V4l2Camera>(_path);
    return camera->start(format) ? std::move(camera) : nullptr;
}

} // namespace qivmme
