#include "rtc/mvd/core/RecordingOptions.h"

#include "rtc/media/rate/RateModel.h"
#include "rtc/mvd/core/RecordOverlay.h"

#include <algorithm>

namespace rtc::mvd {

uint32_t RecordingOptions::bitRateFor(uint32_t width, uint32_t height) const {
    const double factor = _quality.level == 0 ? 100 : _quality.level == 1 ? 160 : 300;
    const double complexity =
        qivmme::pictureComplexity(double(width) * height, std::clamp(_quality.frameRate, 5u, 60u));
    return static_cast<uint32_t>(std::min<double>(factor * complexity, UINT32_MAX));
}

void RecordingOptions::FileRecSetFilter(Filter filter) {
    auto shared = filter ? std::make_shared<const Filter>(std::move(filter)) : nullptr;
    const std::lock_guard lock(_filterMutex);
    _filter.swap(shared);
}

int RecordingOptions::FileRecSetOverlay(ByteSpan rgba, int width, int height) {
    auto overlay = RecordOverlay::fromRgba(rgba, width, height);
    if (!overlay)
        return ZOS_FAILED;
    FileRecSetFilter(
        [overlay = std::move(*overlay)](MVD_STREAM_ID, std::span<uint8_t> i420, int frameWidth, int frameHeight) {
            overlay.blendInto(i420, frameWidth, frameHeight);
        });
    return ZOS_OK;
}

std::shared_ptr<const RecordingOptions::Filter> RecordingOptions::filter() const {
    const std::lock_guard lock(_filterMutex);
    return _filter;
}

} // namespace rtc::mvd
