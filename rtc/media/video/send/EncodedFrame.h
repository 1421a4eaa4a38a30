#pragma once

#include "rtc/media/api/VideoTypes.h"
#include "rtc/src/toolbox/Bytes.h"

namespace qivmme {

constexpr int VideoClockRate = 90'000;

/// The RTP time stamp of a picture that was captured at that time.
constexpr uint32_t videoTimestamp(int64_t captureMs) {
    return static_cast<uint32_t>(captureMs * (VideoClockRate / 1000));
}

/// One frame of one spatial layer.
struct EncodedFrame {
    /// NAL units without start codes, none of them empty.
    std::vector<rtc::Bytes> units;
    LayerInfo layer;
    int64_t captureMs = 0;

    bool isKeyFrame() const { return layer.switchingPoint; }
    uint32_t timestamp() const { return videoTimestamp(captureMs); }
    size_t size() const {
        size_t bytes = 0;
        for (const rtc::Bytes& unit : units)
            bytes += unit.size();
        return bytes;
    }
};

} // namespace qivmme
