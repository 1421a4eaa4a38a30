#pragma once

#include "rtc/media/video/codecs/VideoEncoder.h"
#include "rtc/media/video/codecs/vp8/Context.h"

#include <memory>
#include <vpx/vpx_encoder.h>

namespace qivmme::vp8 {

/// A frame is one unit, and its quantiser is from 0 to 63.
class Encoder final : public VideoEncoder {
public:
    /// Null for a format that the codec refuses.
    static std::unique_ptr<Encoder> create(const Format& format, const Rates& rates);

    void setRates(const Rates& rates) override;
    std::optional<Frame> encode(const I420Frame& picture, bool keyFrame) override;

private:
    explicit Encoder(const Format& format) : VideoEncoder(format) {}

    Context _context;
    vpx_codec_enc_cfg_t _settings{};
    /// The time of the last picture, and how long it is taken to last.
    int64_t _lastMs = 0;
    unsigned long _intervalMs = 0;
};

} // namespace qivmme::vp8
