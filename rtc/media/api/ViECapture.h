#pragma once

#include "rtc/media/api/VideoObservers.h"

#include <memory>

namespace qivmme {

/// Where the application puts pictures of its own making. After its capture is released it refuses them.
class ViEExternalCapture {
public:
    virtual ~ViEExternalCapture() = default;
    /// `type` is I420 or Rgb24. `captureTimeMs` is on the stack's monotonic clock; 0 means now.
    virtual int IncomingFrame(rtc::ByteSpan frame, int width, int height, RawVideoType type, int64_t captureTimeMs) = 0;
};

/// Cameras and other sources of pictures. A capture listens to a source of the device layer, which somebody else
/// starts.
class ViECapture {
public:
    virtual ~ViECapture() = default;

    virtual int NumberOfCaptureDevices() = 0;
    /// The name contains "front" or "back".
    virtual int GetCaptureDevice(int index, std::string& name, std::string& uniqueId) = 0;
    /// Below 0 for an unknown camera.
    virtual int NumberOfCapabilities(std::string_view uniqueId) = 0;
    virtual int GetCaptureCapability(std::string_view uniqueId, int index, CaptureCapability& capability) = 0;
    virtual int GetOrientation(std::string_view uniqueId, int& degrees) = 0;

    /// Takes any source's name, also before that source runs. With ViECaptureAlreadyAllocated the id is given too.
    virtual int AllocateCaptureDevice(std::string_view uniqueId, int& captureId) = 0;
    virtual int AllocateExternalCaptureDevice(int& captureId, std::shared_ptr<ViEExternalCapture>& sink) = 0;
    virtual int ReleaseCaptureDevice(int captureId) = 0;

    /// Pictures pass between these two calls. Their size and rate are the source's own, whatever is asked for.
    virtual int StartCapture(int captureId, const CaptureCapability& capability) = 0;
    virtual int StopCapture(int captureId) = 0;

    /// A capture may feed several channels; a channel has one capture.
    virtual int ConnectCaptureDevice(int captureId, int channel) = 0;
    virtual int DisconnectCaptureDevice(int channel) = 0;

    virtual int RegisterObserver(int captureId, ViECaptureObserver& observer) = 0;
    virtual int DeregisterObserver(int captureId) = 0;

    /// Corrects `clipping` to lie within the picture. With `announce` its first picture releases the item of
    /// ViECodec::SetApplicationData.
    virtual int SetClipping(int captureId, Clipping& clipping, bool announce) = 0;
    /// 0, 90, 180 or 270, clockwise.
    virtual int SetRotateCapturedFrames(int captureId, int degrees) = 0;
};

} // namespace qivmme
