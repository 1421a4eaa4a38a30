#pragma once

#include "rtc/media/devices/video/I420Frame.h"

#include <optional>

namespace qivmme {

/// Makes one stream of one size. It begins with a key frame and makes others only when asked, and it skips no picture.
class VideoEncoder {
public:
    struct Format {
        int width = 0;
        int height = 0;
        int temporalLayers = 1;
        /// Cuts a frame into units that are no longer than this; 0 for no limit.
        size_t maxUnitLength = 0;

        bool operator==(const Format&) const = default;
    };

    struct Rates {
        uint32_t bitrateBps = 0;
        float frameRate = 0;

        bool operator==(const Rates&) const = default;
    };

    struct Frame {
        /// The pieces that the codec's payloads are made of, none of them empty.
        std::vector<rtc::Bytes> units;
        bool keyFrame = false;
        int temporalLayer = 0;
        /// On the codec's own scale.
        int qp = 0;
    };

    virtual ~VideoEncoder() = default;

    const Format& format() const { return _format; }
    virtual void setRates(const Rates& rates) = 0;
    /// The picture has the format's size. None when the encoder is of no use any more.
    virtual std::optional<Frame> encode(const I420Frame& picture, bool keyFrame) = 0;

protected:
    explicit VideoEncoder(const Format& format) : _format(format) {}

private:
    const Format _format;
};

} // namespace qivmme
