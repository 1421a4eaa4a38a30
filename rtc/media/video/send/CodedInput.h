#pragma once

#include "rtc/media/devices/video/VideoSources.h"
#include "rtc/media/video/send/EncodedFrame.h"
#include "rtc/media/video/send/SendLevels.h"

#include <optional>

namespace qivmme {

/// Gathers the units of a source whose video is coded already into frames, and passes those of the wanted layers and
/// levels. It has no lock.
class CodedInput {
public:
    /// Gives a layer's frame with its last unit.
    std::optional<EncodedFrame> add(rtc::ByteSpan unit, const MdlVideoCaptureEncoder& description, uint32_t levels,
                                    int64_t nowMs);

private:
    EncodedFrame _frame;
    /// Shared by the layers of one picture.
    std::optional<int64_t> _captureMs;
    int64_t _lastCaptureMs = 0;
    std::array<LevelGate, MaxSpatialLayers> _gates;
};

} // namespace qivmme
