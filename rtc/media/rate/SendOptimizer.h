#pragma once

#include "rtc/media/rate/CpuLoadModel.h"
#include "rtc/media/rate/FrameDropper.h"
#include "rtc/media/rate/FrameMeter.h"
#include "rtc/media/rate/QpEvaluation.h"
#include "rtc/media/rate/RateModel.h"

#include <string>

namespace qivmme {

/// Turns the bit rate that the network allows into the bit rate, frame rate and picture size of one video encoder, and
/// the FEC around it. Rates are in kbit/s. It reads the stack's clock, and has no thread and no lock: its host calls it
/// from one thread at a time.
///
/// The host gives it the codec, then every captured frame (OnIncomingFrame, ShouldDropFrame), every encoded one
/// (OnEncodedFrame, OnEncodedFrameInfo) and every new estimate (SetTargetRates), and calls MeasureFrameRates about once
/// a second.
class SendOptimizer {
public:
    struct Codec {
        SendCodecType type = SendCodecType::None;
        /// 0 means no limit.
        uint32_t maxKbps = 0;
        uint32_t minKbps = 0;
        float maxFrameRate = 0;
        uint32_t startKbps = 0;
        EncodeSize size{};
        int layers = 1;
    };

    /// `hardwareModel` tells CPU control what the device can do.
    SendOptimizer(int traceId, OptimizedEncoder& encoder, std::string hardwareModel = {});

    /// Null for none.
    void SetSender(OptimizedSender* sender) { _sender = sender; }
    /// Forgets the codec, the sender and all that was measured. The switches stay.
    void Reset();

    /// A new send codec.
    void SetEncodingData(const Codec& codec);
    /// New limits, or a new encoded size, for the same codec: the target rate and the full size stay.
    void SetCodecData(const Codec& codec);
    void SetMaxPayloadSize(int bytes) { _maxPayloadSize = bytes; }
    void SetCaptureSize(EncodeSize size);
    void SetProtectionMethods(const LossProtection::Methods& methods);

    void EnableBrSaveMode(bool on);
    void EnableResolutionControl(bool on) { _resolutionControl = on; }
    /// Also whether the frame rate follows the bit rate.
    void EnableFrameDropper(bool on) { _frameRateControl = on; }
    /// Whether a coarse quantiser lowers the frame rate.
    void PreferSpatialOverTemporal(bool on) { _qpFrameRateAdaptation = on; }
    void EnableCpuControl(bool on);
    void SetCpuControlTarget(int maxPercent, int targetPercent);
    /// For a picture that is encoded turned by a quarter.
    void ToggleEncodeSizeSwap() { _swapEncodeSize = !_swapEncodeSize; }

    /// The network allows `kbps`; `loss` is in 1/256. Sets the encoder's rates, and gives the result of its
    /// setChannelParameters.
    int SetTargetRates(uint32_t kbps, uint8_t loss, uint32_t rttMs);
    /// Enters the fixed-rate mode for good, in which the encoder gets just what it is told. Gives the frame rate for
    /// `kbps`; setting the encoder is left to the host, or to the next SetTargetRates.
    uint32_t OnReceivedTmmbr(uint32_t kbps);

    void OnIncomingFrame();
    bool ShouldDropFrame();
    void OnEncodedFrame(size_t bytes, bool keyFrame);
    /// The frame's quantiser. That of VP8, from 0 to 63, serves as its motion figure.
    void OnEncodedFrameInfo(int figure);
    /// What the same device is decoding.
    void OnDecodeLoad(EncodeSize size, float frameRate);
    /// Gives the sent frame rate.
    float MeasureFrameRates();

    /// The size that `kbps` can carry. For lack of processor power it may lower the target rate.
    EncodeSize GetTargetLevel(uint32_t kbps);
    uint16_t SelectFrameRate(uint32_t kbps) const;
    /// Does nothing within one and a half intervals of the last time. Gives the encoder's error, if any.
    int ResetEncodeSize(EncodeSize size, int64_t intervalMs);
    /// -1 without resolution control.
    int ResetToTargetLevel();
    void SetRequiredBr(SendCodecType type, float frameRate, EncodeSize size);

    uint32_t SentBitrate();
    uint32_t targetKbps() const { return _run.targetKbps; }
    const RequiredBitrates& requiredBitrates() const { return _run.required; }
    uint32_t keyFrameCount() const { return _run.keyFrameCount; }
    uint32_t deltaFrameCount() const { return _run.deltaFrameCount; }

private:
    /// All that Reset forgets.
    struct Run {
        SendCodecType codecType = SendCodecType::None;
        uint32_t maxBitrateKbps = 0;
        uint32_t minBitrateKbps = 0;
        float maxFrameRate = 0;
        int layers = 1;
        EncodeSize configSize;
        EncodeSize minSize;
        EncodeSize encodeSize;
        EncodeSize level;

        /// What the encoder was last given, and what the network last allowed.
        uint32_t targetKbps = 0;
        uint32_t previousTargetKbps = 0;
        uint32_t protectionKbps = 0;
        double mediaShare = 1;
        RequiredBitrates required;
        float requiredBrFrameRate = 0;

        FrameMeter incoming;
        FrameMeter encoded;
        float incomingFrameRate = 0;
        float sentFrameRate = 0;
        /// In bit/s.
        float sentBitrate = 0;
        uint32_t keyFrameCount = 0;
        uint32_t deltaFrameCount = 0;
        int avgQp = 0;
        int avgMv = 0;
        bool firstEncodeMeasure = false;

        LossProtection protection;
        FrameDropper dropper;
        std::optional<int64_t> lastEncodeSizeReset;
        std::optional<int64_t> lastCaptureReduceTime;
        std::optional<int64_t> lastTmmbrLimitTime;
    };

    bool saves() const;
    uint32_t Split(uint32_t allowedKbps, uint8_t loss, uint32_t rttMs);
    void reserveForProtection(uint32_t allowedKbps);
    OptimizedSender::SentRates UpdateProtection(const Protection& protection);
    uint32_t withinCodecLimits(double kbps) const;
    void ApplyRates(EncodeSize level, uint32_t kbps);
    void QpUpdate(uint32_t frameRate);

    void takeEncodeSize(EncodeSize size);
    void stopCpuControl();
    void updateThroughput(double neededPixelRate, double fullPixelRate);
    void relieveCpu();
    double quantisedScale(double scale);
    EncodeSize aligned(EncodeSize size) const;
    uint32_t correctedForQuality(uint32_t frameRate) const;

    const int _traceId;
    OptimizedEncoder& _encoder;
    const std::string _hardwareModel;
    OptimizedSender* _sender = nullptr;

    bool _fixedRateMode = false;
    bool _resolutionControl = true;
    bool _frameRateControl = true;
    bool _qpFrameRateAdaptation = true;
    bool _cpuControl = false;
    bool _swapEncodeSize = false;
    int _maxPayloadSize = 0;
    LossProtection::Methods _protectionMethods;

    Run _run;
    BitrateModeControl _modes;
    QpEvaluation _qp{_modes};
    std::optional<CpuLoadModel> _cpu;
    /// In thousands of pixels a second.
    float _encodeThroughput = 0;
    EncodeSize _captureSize;
    bool _firstCaptureMeasure = false;
    float _announcedEnoughBr = 0;
    /// When the encoder last used all of its target.
    int64_t _reachedTargetTime;
};

} // namespace qivmme
