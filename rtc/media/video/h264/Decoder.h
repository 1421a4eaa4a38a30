#pragma once

#include "rtc/media/devices/video/I420Frame.h"

#include <optional>

class ISVCDecoder;

namespace qivmme::h264 {

/// Decodes frames as they come, without delay. It takes its memory at the first one.
class Decoder {
public:
    /// `frame` is whole, with start codes. None when it is refused, after which only a key frame helps; an empty
    /// picture when it is accepted but shows nothing.
    std::optional<I420Frame> decode(rtc::ByteSpan frame);

private:
    struct Destroy {
        void operator()(ISVCDecoder* codec) const;
    };

    bool open();

    std::unique_ptr<ISVCDecoder, Destroy> _codec;
};

} // namespace qivmme::h264
