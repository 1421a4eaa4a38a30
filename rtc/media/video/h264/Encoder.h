#pragma once

#include "rtc/media/devices/video/I420Frame.h"
#include "rtc/media/video/h264/NalUnit.h"

class ISVCEncoder;

namespace qivmme::h264 {

/// One constrained-baseline stream of one size. It makes a key frame at its start and when asked, never by itself, and
/// skips no frame.
class Encoder {
public:
    struct Format {
        int width = 0;
        int height = 0;
        int temporalLayers = 1;
        /// Cuts a frame into slices that are no longer than this; 0 for one slice.
        size_t maxUnitLength = 0;

        bool operator==(const Format&) const = default;
    };

    struct Rates {
        uint32_t bitrateBps = 0;
        float frameRate = 0;

        bool operator==(const Rates&) const = default;
    };

    struct Frame {
        /// A key frame begins with its parameter sets.
        std::vector<rtc::Bytes> units;
        bool keyFrame = false;
        int temporalLayer = 0;
        int qp = 0;
    };

    /// Null for a format that the codec refuses.
    static std::unique_ptr<Encoder> create(const Format& format, const Rates& rates);
    ~Encoder();

    const Format& format() const { return _format; }
    void setRates(const Rates& rates);
    /// The picture has the encoder's size.
    std::optional<Frame> encode(const I420Frame& picture, bool keyFrame);

private:
    Encoder(const Format& format, const Rates& rates) : _format(format), _rates(rates) {}

    const Format _format;
    Rates _rates;
    SliceLayout _sliceLayout;
    ISVCEncoder* _codec = nullptr;
};

} // namespace qivmme::h264
