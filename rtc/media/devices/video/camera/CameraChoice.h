#pragma once

#include "rtc/media/devices/video/camera/CameraDevice.h"

namespace qivmme {

/// The device that serves as the front or as the back camera, by the setting media.camera and by what is plugged in.
class CameraChoice {
public:
    /// In this order; empty when there is no camera. It opens each of the machine's video devices.
    static std::vector<CameraChoice> frontAndBack();
    static std::optional<CameraChoice> find(bool back);

    const std::vector<MdlVideoFormat>& formats() const { return _formats; }
    /// Null when it can't be turned on.
    std::unique_ptr<CameraDevice> open(MdlVideoFormat format) const;

    bool operator==(const CameraChoice& other) const {
        return std::tie(_path, _testName, _testBack) == std::tie(other._path, other._testName, other._testBack);
    }

private:
    std::string _path; ///< empty for the test camera
    std::string _testName;
    bool _testBack = false;
    std::vector<MdlVideoFormat> _formats;
};

} // namespace qivmme
