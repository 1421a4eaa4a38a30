#pragma once

#include "rtc/media/devices/video/MdlVideo.h"

#include <optional>

namespace qivmme {

/// A camera that is open and streaming; its destructor turns it off.
class CameraDevice {
public:
    virtual ~CameraDevice() = default;

    /// Waits a moment for the next picture, and gives an empty frame if none has come. Nothing once the camera is gone.
    virtual std::optional<I420Frame> read() = 0;
    /// Whether people see themselves in it, and so expect a mirror.
    virtual bool filmsItsUser() const = 0;
};

} // namespace qivmme
