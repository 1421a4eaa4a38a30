#pragma once

#include "rtc/media/devices/video/camera/CameraDevice.h"

namespace qivmme {

/// The device that serves as the front or as the back camera, by the setting media.camera and by what is plugged in.
class CameraChoice {
public:
    /// Nothing when there is no camera.
    static std::optional<CameraChoice> find(bool back);

    std::vector<MdlVideoFormat> formats() const;
    /// Null when it can't be turned on.
    std::unique_ptr<CameraDevice> open(MdlVideoFormat format) const;

    bool operator==(const CameraChoice&) const = default;

private:
    std::string _path; ///< empty for the test camera
    std::string _testName;
    bool _testBack = false;
};

} // namespace qivmme
