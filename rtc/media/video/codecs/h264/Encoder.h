#pragma once

#include "rtc/media/video/codecs/VideoEncoder.h"
#include "rtc/media/video/codecs/h264/NalUnit.h"

#include <memory>

class ISVCEncoder;

namespace qivmme::h264 {

/// Makes constrained-baseline streams. A frame's units are NAL units without start codes, and a key frame begins with
/// its parameter sets.
class Encoder final : public VideoEncoder {
public:
    /// Null for a format that the codec refuses.
    static std::unique_ptr<Encoder> create(const Format& format, const Rates& rates);
    ~Encoder() override;

    void setRates(const Rates& rates) override;
    std::optional<Frame> encode(const I420Frame& picture, bool keyFrame) override;

private:
    Encoder(const Format& format, const Rates& rates) : VideoEncoder(format), _rates(rates) {}

    Rates _rates;
    SliceLayout _sliceLayout;
    ISVCEncoder* _codec = nullptr;
};

} // namespace qivmme::h264
