#pragma once

#include "rtc/sessions/sdp/FormatParameters.h"

namespace rtc::mnf {

/// The first of the customary picture sizes, from SQCIF to 4K, that holds `size`; the last if none does.
sdp::PictureSize customarySize(sdp::PictureSize size);

/// A level of H.264, with its limits from that standard's Table A-1.
struct H264Level {
    uint8_t idc;
    uint32_t macroblocksPerSecond;
    uint32_t macroblocksPerFrame;
    uint32_t kbps;

    /// The lowest level for an idc that is not listed.
    static const H264Level& of(uint8_t idc);
    /// The lowest that allows this bit rate, and this frame rate at the customary size; null if there is none.
    static const H264Level* lowestFor(uint32_t bitrate, uint32_t frameRate, sdp::PictureSize size);

    /// 0 for a picture that is too large.
    uint32_t maxFrameRate(sdp::PictureSize size) const;
    /// Of the customary sizes.
    sdp::PictureSize largestSize() const;
};

} // namespace rtc::mnf
