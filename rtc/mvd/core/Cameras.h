#pragma once

#include "rtc/media/api/ViECapture.h"
#include "rtc/mvd/MvdCapture.h"

namespace rtc::mvd {

/// Questions about the device's cameras. Those without an index are about the first one.
class Cameras {
public:
    explicit Cameras(qivmme::ViECapture& capture) : _capture(capture) {}

    int DevGetCaptureCount(uint32_t& count) const;
    int DevEnumCapture(uint32_t index, MvdCaptureDevice& device) const;
    int DevGetCapture(MvdCaptureDevice& device) const;
    /// A size is listed again only with a higher frame rate.
    int DevGetCamCaps(std::vector<qivmme::CaptureCapability>& sizes) const;
    int DevGetMatchedSize(int width, int height, qivmme::CaptureCapability& matched) const;

private:
    int listCapabilities(std::vector<qivmme::CaptureCapability>& capabilities, const char* operation) const;

    qivmme::ViECapture& _capture;
};

/// The closest of `offered` that is not below the request, by height, then width, then frame rate; or the largest.
qivmme::CaptureCapability GetBestMatchedCapability(std::span<const qivmme::CaptureCapability> offered,
                                                   const qivmme::CaptureCapability& requested);

} // namespace rtc::mvd
