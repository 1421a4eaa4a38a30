#pragma once

#include "rtc/media/devices/video/I420Frame.h"

#include <optional>

namespace qivmme {

/// Gives each frame's picture at once. It takes its memory at the first frame.
class VideoDecoder {
public:
    virtual ~VideoDecoder() = default;

    /// `frame` is whole. None when it is refused, after which only a key frame helps; an empty picture when it is
    /// accepted but shows nothing.
    virtual std::optional<I420Frame> decode(rtc::ByteSpan frame) = 0;
    /// Whether the last frame stays a reference for long, so that its sender may go back to it after a loss.
    virtual bool keepsLastFrame() const { return false; }
};

} // namespace qivmme
