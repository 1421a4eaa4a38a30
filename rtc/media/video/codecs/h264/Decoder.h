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
    void keepParameterSets(rtc::ByteSpan frame);
    std::optional<I420Frame> decodeWithCodec(rtc::ByteSpan frame);

    /// Null at the start, and from a refusal to the next key frame.
    std::unique_ptr<ISVCDecoder, Destroy> _codec;
    /// The last that have come, for a new codec: some senders send them only once.
    rtc::Bytes _parameterSets;
};

} // namespace qivmme::h264
