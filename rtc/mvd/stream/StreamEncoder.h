#pragma once

#include "rtc/mvd/stream/StreamState.h"

namespace rtc::mvd {

/// How a stream's encoder adapts to the network and the processor, and what is done to the picture.
class StreamEncoder {
public:
    explicit StreamEncoder(StreamState& stream) : _stream(stream), _coding(stream.coding) {}

    int ArsSetEnable(bool on);
    bool ArsGetEnable() const { return _coding.ars; }
    int ArsSetParm(MvdArsParm range);
    const MvdArsParm& ArsGetParm() const { return _coding.range; }
    int ArsEnableResize(bool on);
    int ArsEnableCpuCtrl(bool on);
    int ArsSetCpuCtrlTgt(uint32_t percent);
    int ArsEnableFrCtrl(bool on);
    int ArsSetMode(uint32_t mode);
    int ArsEnableBem(bool on);

    int RUdpSetRate(uint32_t kbps);
    int SetEncoderSendLevel(bool keyFrame, uint32_t levels);

    int ConcealError(bool on);
    int EnhanceColor(bool on);
    int EnhanceBrightness(bool on);
    int EnhanceContrast(bool on);
    int EnableAdaptiveAspect(bool on, float ratio);

    /// At the stream's start. A failure is only logged.
    void applySettings();

private:
    int applyColor() const;

    StreamState& _stream;
    CodingSettings& _coding;
};

} // namespace rtc::mvd
