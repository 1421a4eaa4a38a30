#pragma once

#include "rtc/media/rate/RateTypes.h"

#include <optional>
#include <string_view>

namespace qivmme {

/// How much video the device can encode: a capacity that follows from its model name, less what decoding and capturing
/// cost at the moment. A model that it doesn't know, such as a desktop's, has no limits. It measures no load, and has
/// no lock: the send optimizer that owns it is called by one thread at a time.
class CpuLoadModel {
public:
    /// The pixel rates are given in this many pixels a second.
    static constexpr float RateUnit = 1e7f;

    struct PixelRates {
        float encode = 0;
        float decode = 0;
    };

    explicit CpuLoadModel(std::string_view hardwareModel);

    void SetEncodeRate(float rate) { _encodeRate = rate; }
    void SetDecodeRate(float rate) { _decodeRate = rate; }
    void SetCaptureRate(float rate) { _captureRate = rate; }
    void SetEncodeSize(EncodeSize size) { _encodeSize = size; }
    void SetCodecType(SendCodecType type) { _codecType = type; }
    void SetEnabled(bool on) { _enabled = on; }
    /// Percentages that are only kept, for want of a measured load. One out of range disables the model.
    void SetMaxLoad(int percent);
    void SetTargetLoad(int percent);
    /// Forgets the pixel rates and the size.
    void Reset();

    /// 30 without limits. It can be 0 or below.
    int FrameRateLimit() const;
    /// Pixels a second; 0 without limits.
    float EncodeThroughput() const;
    /// The rates in pixels a second, when decoding takes at least twice as many as encoding.
    std::optional<PixelRates> DecodeTooHeavy() const;
    bool CaptureTooHeavy() const;

private:
    bool limits() const { return _enabled && _capacity != 0; }

    const float _capacity;
    bool _enabled = true;
    int _targetLoad = 90;
    int _maxLoad = 95;
    float _encodeRate = 0;
    float _decodeRate = 0;
    float _captureRate = 0;
    EncodeSize _encodeSize;
    SendCodecType _codecType = SendCodecType::H264;
};

} // namespace qivmme
