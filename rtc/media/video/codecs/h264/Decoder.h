#pragma once

#include "rtc/media/video/codecs/VideoDecoder.h"

#include <memory>

class ISVCDecoder;

namespace qivmme::h264 {

class Decoder final : public VideoDecoder {
public:
    std::optional<I420Frame> decode(rtc::ByteSpan frame) override;

private:
    struct Destroy {
        void operator()(ISVCDecoder* codec) const;
    };

    bool open();

    std::unique_ptr<ISVCDecoder, Destroy> _codec;
};

} // namespace qivmme::h264
