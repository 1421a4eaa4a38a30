#include "rtc/mvd/core/Cameras.h"

#include "rtc/mvd/core/Log.h"
#include "rtc/src/toolbox/Text.h"

#include <algorithm>

namespace rtc::mvd {
namespace {

using qivmme::CaptureCapability;
using qivmme::RawVideoType;

/// Both are differences from the request.
bool isNoWorse(int difference, int best) {
    return (difference >= 0 && difference <= std::abs(best)) || (best < 0 && difference >= best);
}

/// Between two of the same size and rate, the formats decide.
void takeBetterFormats(CaptureCapability& best, const CaptureCapability& offer, const CaptureCapability& requested) {
    const bool easilyConverted = offer.rawType == requested.rawType || offer.rawType == RawVideoType::I420 ||
                                 offer.rawType == RawVideoType::Yv12 || offer.rawType == RawVideoType::Yuy2;
    if (best.rawType != requested.rawType && requested.rawType != RawVideoType::Unknown && easilyConverted) {
        best.rawType = offer.rawType;
        best.codecType = offer.codecType;
    }
    const bool exact = offer.width == requested.width && offer.height == requested.height &&
                       offer.maxFrameRate >= requested.maxFrameRate;
    if (exact && offer.codecType == requested.codecType)
        best.codecType = offer.codecType;
}

} // namespace

CaptureCapability GetBestMatchedCapability(std::span<const CaptureCapability> offered,
                                           const CaptureCapability& requested) {
    CaptureCapability best{.rawType = RawVideoType::Unknown};
    for (const CaptureCapability& offer : offered) {
        const auto decides = offer.height != best.height ? &CaptureCapability::height
                             : offer.width != best.width ? &CaptureCapability::width
                                                         : &CaptureCapability::maxFrameRate;
        const int difference = offer.*decides - requested.*decides;
        const int bestDifference = best.*decides - requested.*decides;
        if (!isNoWorse(difference, bestDifference))
            continue;
        if (decides == &CaptureCapability::maxFrameRate && (difference == bestDifference || bestDifference >= 0))
            takeBetterFormats(best, offer, requested);
        else if (offer.codecType == requested.codecType)
            best = offer;
    }
    best.maxFrameRate = std::min(best.maxFrameRate, requested.maxFrameRate);
    return best;
}

int Cameras::DevGetCaptureCount(uint32_t& count) const {
    warnObsolete();
    const int devices = _capture.NumberOfCaptureDevices();
    if (devices < 0)
        return refuse("get number of capture devices.");
    count = devices;
    return ZOS_OK;
}

int Cameras::DevEnumCapture(uint32_t index, MvdCaptureDevice& device) const {
    if (failed(_capture.GetCaptureDevice(static_cast<int>(index), device.name, device.id), "get capture device."))
        return ZOS_FAILED;
    warnObsolete();
    return ZOS_OK;
}

int Cameras::DevGetCapture(MvdCaptureDevice& device) const {
    warnObsolete();
    if (const int devices = _capture.NumberOfCaptureDevices(); devices <= 0)
        return refuse(devices < 0 ? "get capture device count failed." : "no capture device available.");
    if (failed(_capture.GetCaptureDevice(0, device.name, device.id), "get capture device."))
        return ZOS_FAILED;
    device.name = toLower(device.name).find("back") == std::string::npos ? "front" : "back";
    return ZOS_OK;
}

int Cameras::listCapabilities(std::vector<CaptureCapability>& capabilities, const char* operation) const {
    MvdCaptureDevice device;
    if (failed(_capture.GetCaptureDevice(0, device.name, device.id), "get capture device.", operation))
        return ZOS_FAILED;
    const int count = _capture.NumberOfCapabilities(device.id);
    mvdLog.debug("%s current camera support %d sizes.", operation, count);
    for (int index = 0; index < count; ++index) {
        CaptureCapability capability;
        if (_capture.GetCaptureCapability(device.id, index, capability) != 0)
            continue;
        mvdLog.debug("%s size NO.%d is %dx%d.", operation, index, capability.width, capability.height);
        capabilities.push_back(capability);
    }
    return ZOS_OK;
}

int Cameras::DevGetCamCaps(std::vector<CaptureCapability>& sizes) const {
    warnObsolete();
    std::vector<CaptureCapability> offered;
    if (listCapabilities(offered, __func__) != ZOS_OK)
        return ZOS_FAILED;
    sizes.clear();
    for (const CaptureCapability& offer : offered) {
        const auto covers = [&offer](const CaptureCapability& size) {
            return size.width == offer.width && size.height == offer.height && size.maxFrameRate >= offer.maxFrameRate;
        };
        if (std::ranges::none_of(sizes, covers))
            sizes.push_back(offer);
    }
    return ZOS_OK;
}

int Cameras::DevGetMatchedSize(int width, int height, CaptureCapability& matched) const {
    warnObsolete();
    std::vector<CaptureCapability> offered;
    if (failed(listCapabilities(offered, "GetBestMatchedCapability"), "get matched capability."))
        return ZOS_FAILED;
    matched = GetBestMatchedCapability(offered, {.width = width, .height = height});
    mvdLog.debug("%s request: %dx%d, matched: %dx%d.", __func__, width, height, matched.width, matched.height);
    return ZOS_OK;
}

} // namespace rtc::mvd
