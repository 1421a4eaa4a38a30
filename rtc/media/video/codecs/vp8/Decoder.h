#pragma once

#include "rtc/media/video/codecs/VideoDecoder.h"
#include "rtc/media/video/codecs/vp8/Context.h"

namespace qivmme::vp8 {

class Decoder final : public VideoDecoder {
public:
    std::optional<I420Frame> decode(rtc::ByteSpan frame) override;
    bool keepsLastFrame() const override { return _keepsLastFrame; }

private:
    bool accepts(rtc::ByteSpan frame);

    Context _context;
    bool _keepsLastFrame = false;
};

} // namespace qivmme::vp8
