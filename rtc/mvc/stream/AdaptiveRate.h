#pragma once

#include "rtc/mvc/MvcCodec.h"
#include "rtc/mvc/stream/StreamChannel.h"

namespace rtc::mvc {

/// A stream's adaptive send rate (ARS). The setters only store; the engine hears of them with the next send codec.
class AdaptiveRate {
public:
    /// In bit/s.
    struct Range {
        uint32_t low = 0;
        uint32_t high = 0;
    };

    int ArsEnable(bool enable);
    int ArsSetParm(Range range);
    int ArsSetParmX(uint32_t mode);
    bool isEnabled() const { return _enabled; }

    void apply(StreamChannel& channel, MVC_ENCODING sendCodec);

private:
    /// Both are true when the engine has taken the range.
    bool applyToVariableRateCodec(StreamChannel& channel, MVC_ENCODING sendCodec);
    bool applyToFixedRateCodec(StreamChannel& channel);
    bool setStatus(StreamChannel& channel, bool adaptCodecRate);
    bool setRange(StreamChannel& channel);

    bool _enabled = false;
    /// 0 keeps the range that was given; 1 to 5 choose one for the codec.
    uint32_t _mode = 3;
    Range _range{8000, 42000};
};

} // namespace rtc::mvc
