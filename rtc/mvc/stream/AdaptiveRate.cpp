#include "rtc/mvc/stream/AdaptiveRate.h"

namespace rtc::mvc {
namespace {

using RangeOfMode = std::array<AdaptiveRate::Range, 5>;

constexpr RangeOfMode AmrRanges{{{8000, 16000}, {8000, 20000}, {8000, 28000}, {8000, 42000}, {8000, 28000}}};
constexpr RangeOfMode OpusRanges{{{12000, 22000}, {12000, 30000}, {20000, 50000}, {20000, 76000}, {20000, 50000}}};

} // namespace

int AdaptiveRate::ArsEnable(bool enable) {
    _enabled = enable;
    return ZOS_OK;
}

int AdaptiveRate::ArsSetParm(Range range) {
    _mode = 0;
    _range = range;
    return ZOS_OK;
}

int AdaptiveRate::ArsSetParmX(uint32_t mode) {
    if (mode > AmrRanges.size())
        return ZOS_FAILED;
    _mode = mode;
    return ZOS_OK;
}

void AdaptiveRate::apply(StreamChannel& channel, MVC_ENCODING sendCodec) {
    const bool hasVariableRate = sendCodec == MVC_ENCODING_AMR || sendCodec == MVC_ENCODING_OPUS;
    if (hasVariableRate ? applyToVariableRateCodec(channel, sendCodec) : applyToFixedRateCodec(channel)) {
        channel.text.setRate(row::ArsLow, _range.low / 1000.0);
        channel.text.setRate(row::ArsHigh, _range.high / 1000.0);
    }
}

bool AdaptiveRate::applyToVariableRateCodec(StreamChannel& channel, MVC_ENCODING sendCodec) {
    setStatus(channel, true);
    if (!_enabled)
        return false;
    if (_mode != 0)
        _range = (sendCodec == MVC_ENCODING_AMR ? AmrRanges : OpusRanges)[_mode - 1];
    return setRange(channel);
}

bool AdaptiveRate::applyToFixedRateCodec(StreamChannel& channel) {
    setRange(channel);
    return setStatus(channel, false);
}

bool AdaptiveRate::setStatus(StreamChannel& channel, bool adaptCodecRate) {
    if (channel.engine.codec().SetAudioArs(channel.number, _enabled, adaptCodecRate) != 0)
        return false;
    channel.text.setSwitch(row::Ars, _enabled);
    return true;
}

bool AdaptiveRate::setRange(StreamChannel& channel) {
    return channel.engine.codec().SetAudioArsParams(channel.number, int(_range.low), int(_range.high)) == 0;
}

} // namespace rtc::mvc
