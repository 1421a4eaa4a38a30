// The send optimizer's measurements, and its choice of picture size and frame rate.

#include "rtc/media/rate/SendOptimizer.h"

#include "rtc/media/rate/RateTrace.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace qivmme {
namespace {

/// Thousands of pixels a second that are assumed without CPU control, and with it on an unknown device.
constexpr float UncontrolledThroughput = 62'208;
constexpr float UnknownThroughput = 31'104;

/// The sizes that are encoded, as a share of the configured one's sides.
constexpr double FullScale = 1;
constexpr double MiddleScale = 0.7;
constexpr double SmallScale = 0.5;

EncodeSize scaled(EncodeSize size, double scale) {
    return {static_cast<uint16_t>(scale * size.width), static_cast<uint16_t>(scale * size.height)};
}

float modelRate(EncodeSize size, float frameRate) {
    return frameRate * static_cast<float>(size.pixels()) / CpuLoadModel::RateUnit;
}

bool olderThan(std::optional<int64_t> time, int64_t ms) {
    return !time || rtc::monotonicMs() - *time > ms;
}

} // namespace

void SendOptimizer::EnableCpuControl(bool on) {
    // Without either control there is no way to spare the processor.
    if (!on || !(_frameRateControl || _resolutionControl))
        return stopCpuControl();
    if (!_cpu) {
        _cpu.emplace(_hardwareModel);
        _cpu->SetCodecType(_run.codecType);
        _cpu->SetEncodeSize(_run.encodeSize);
    }
    _cpu->SetEnabled(true);
    _cpuControl = true;
}

void SendOptimizer::SetCpuControlTarget(int maxPercent, int targetPercent) {
    if (!_cpu)
        return;
    targetPercent = std::min(maxPercent, targetPercent);
    if (maxPercent >= 1 && maxPercent <= 99)
        _cpu->SetMaxLoad(maxPercent);
    if (targetPercent >= 1 && targetPercent <= 99)
        _cpu->SetTargetLoad(targetPercent);
    if (maxPercent == 0 || targetPercent == 0)
        stopCpuControl();
}

void SendOptimizer::stopCpuControl() {
    if (_cpu)
        _cpu->SetEnabled(false);
    _cpuControl = false;
    _encodeThroughput = 0;
}

void SendOptimizer::SetCaptureSize(EncodeSize size) {
    _captureSize = size;
    _firstCaptureMeasure = true;
}

void SendOptimizer::takeEncodeSize(EncodeSize size) {
    if (_cpu)
        _cpu->SetEncodeSize(size);
    _run.encodeSize = size;
    _run.firstEncodeMeasure = true;
}

void SendOptimizer::OnIncomingFrame() {
    _run.incoming.add(0, rtc::monotonicMs());
}

bool SendOptimizer::ShouldDropFrame() {
    return _frameRateControl && _run.dropper.shouldDrop(rtc::monotonicMs());
}

void SendOptimizer::OnEncodedFrame(size_t bytes, bool keyFrame) {
    if (bytes > 0) {
        _run.encoded.add(bytes, rtc::monotonicMs());
        _run.dropper.addFrame(bytes, keyFrame);
        if (_maxPayloadSize > 0) {
            const float packets = static_cast<float>(bytes) / static_cast<float>(_maxPayloadSize);
            _run.protection.addFrame(packets <= 1 ? 1 : std::max(packets, 3.f), keyFrame);
        }
        ++(keyFrame ? _run.keyFrameCount : _run.deltaFrameCount);
    }
    SentBitrate();
}

void SendOptimizer::OnEncodedFrameInfo(int figure) {
    if (_run.codecType == SendCodecType::Vp8)
        _run.avgMv = figure;
    else if (_run.codecType == SendCodecType::H264 || _run.codecType == SendCodecType::H264Svc)
        _run.avgQp = figure;
}

void SendOptimizer::OnDecodeLoad(EncodeSize size, float frameRate) {
    if (_cpu)
        _cpu->SetDecodeRate(modelRate(size, frameRate));
}

uint32_t SendOptimizer::SentBitrate() {
    _run.sentBitrate = _run.encoded.bitRate(rtc::monotonicMs());
    return static_cast<uint32_t>(_run.sentBitrate / 1000);
}

float SendOptimizer::MeasureFrameRates() {
    const int64_t now = rtc::monotonicMs();
    const float incoming = _run.incoming.frameRate(now);
    if (incoming > 0) {
        if (_cpu && (std::exchange(_firstCaptureMeasure, false) || std::abs(incoming - _run.incomingFrameRate) >= 1))
            _cpu->SetCaptureRate(modelRate(_captureSize, incoming));
        const bool reachesMaximum =
            _run.requiredBrFrameRate < _run.maxFrameRate && _run.maxFrameRate <= incoming + 0.5f;
        if (reachesMaximum || std::abs(_run.requiredBrFrameRate - incoming) >= 5)
            SetRequiredBr(_run.codecType, std::round(incoming), _run.configSize);
    }
    _run.incomingFrameRate = incoming;

    const float encoding = _run.dropper.actualFrameRate(std::round(incoming));
    if ((std::exchange(_run.firstEncodeMeasure, false) || std::abs(encoding - _run.sentFrameRate) > 1) && _cpu)
        _cpu->SetEncodeRate(modelRate(_run.encodeSize, encoding));

    _run.sentFrameRate = _run.encoded.frameRate(now);
    // A fixed rate is told only when it changes, but the frame rate and size that suit it change in between.
    if (_fixedRateMode && incoming > 0)
        SetTargetRates(_run.targetKbps, 0, 0);
    return _run.sentFrameRate;
}

EncodeSize SendOptimizer::GetTargetLevel(uint32_t kbps) {
    if (!_resolutionControl || _run.configSize.pixels() == 0)
        return _run.configSize;
    const CodingTrace trace{_traceId};

    // Pixel rates: of the whole picture at a frame rate worth keeping, and what the bit rate can carry.
    double full = _run.configSize.pixels() * 15.0 / 1000;
    double need = pixelRateCarriedBy(kbps);
    updateThroughput(need, full);
    if (_encodeThroughput < 0) {
        const EncodeSize half = scaled(_run.encodeSize, 0.5);
        return aligned({std::max(half.width, _run.minSize.width), std::max(half.height, _run.minSize.height)});
    }

    uint32_t rate = kbps;
    if (_encodeThroughput > 0 && need > _encodeThroughput) {
        need = 0.9 * _encodeThroughput;
        full = _run.configSize.pixels() * 5.0 / 1000;
        rate = withinCodecLimits(std::min<double>(2 * std::trunc(kbpsNeededFor(need)), kbps));
        trace(TraceWarning, "cpu limit bitrate to %d", rate);
    }

    const double scale = quantisedScale(std::min(std::sqrt(std::max(need, 0.1) / full), FullScale));
    const EncodeSize level = scaled(_run.configSize, scale);
    trace(TraceStateInfo, "GetTargetLevel: rate %d, width %u, height %u, _encodeWidth %u", kbps, level.width,
          level.height, _run.encodeSize.width);
    _run.targetKbps = rate;
    return aligned(level);
}

void SendOptimizer::updateThroughput(double neededPixelRate, double fullPixelRate) {
    if (!_cpuControl) {
        _encodeThroughput = UncontrolledThroughput;
        return;
    }
    float throughput = _cpu->EncodeThroughput() / 1000;
    if (throughput == 0)
        throughput = UnknownThroughput;
    if (_encodeThroughput != 0)
        throughput = 0.8f * _encodeThroughput + 0.2f * throughput;
    _encodeThroughput = throughput;

    if (throughput >= fullPixelRate / 3)
        return;
    if (throughput > 0)
        CodingTrace{_traceId}(TraceWarning, "Not enough cpu resource to process,cur encode throughput:%f, scale:%f",
                              throughput, fullPixelRate / throughput);
    if (neededPixelRate > throughput)
        relieveCpu();
}

/// Wins processor time for the encoder from the camera and from the decoder.
void SendOptimizer::relieveCpu() {
    if (olderThan(_run.lastCaptureReduceTime, 60'000) && _cpu->CaptureTooHeavy()) {
        _encoder.reduceCapture();
        _run.lastCaptureReduceTime = rtc::monotonicMs();
    }

    const auto pixels = _cpu->DecodeTooHeavy();
    if (!pixels || !_sender || !olderThan(_run.lastTmmbrLimitTime, 3000))
        return;
    _run.lastTmmbrLimitTime = rtc::monotonicMs();
    const auto minKbps = static_cast<uint32_t>(kbpsNeededFor((3.0 * pixels->encode + pixels->decode) * 2 / 3 / 1000));
    const float fraction = pixels->decode > 3 * pixels->encode ? 0.875f : 0.95f;
    _sender->limitTmmbr(minKbps, 0, fraction);
    CodingTrace{_traceId}(TraceWarning, "decode consumes too much cpu power,limit tmmbr value to %f percent,minBr %u",
                          fraction, minKbps);
}

/// Rounds towards the present size, so that a rate near a threshold doesn't switch to and fro.
double SendOptimizer::quantisedScale(double scale) {
    const uint32_t wanted = scaled(_run.configSize, scale).pixels();
    if (wanted < _run.encodeSize.pixels())
        scale = scale > MiddleScale ? FullScale : scale > SmallScale ? MiddleScale : SmallScale;
    else if (wanted > _run.encodeSize.pixels())
        scale = scale >= FullScale ? FullScale : scale >= MiddleScale ? MiddleScale : SmallScale;

    if (_run.sentBitrate / 1000 >= static_cast<float>(_run.targetKbps))
        _reachedTargetTime = rtc::monotonicMs();
    // A calm scene that looks fine without using its rate can afford more pixels.
    if (olderThan(_reachedTargetTime, 15'000) && _run.avgQp <= QpEvaluation::FineQp)
        scale = scale < SmallScale ? SmallScale : scale < MiddleScale ? MiddleScale : FullScale;
    return scale;
}

EncodeSize SendOptimizer::aligned(EncodeSize size) const {
    const int unit = _run.codecType == SendCodecType::H263 ? 16 : 8;
    const auto align = [unit](uint16_t side) { return static_cast<uint16_t>((side + unit / 2) / unit * unit); };
    return {align(size.width), align(size.height)};
}

int SendOptimizer::ResetEncodeSize(EncodeSize size, int64_t intervalMs) {
    if (!_resolutionControl || size.pixels() == _run.encodeSize.pixels() ||
        !olderThan(_run.lastEncodeSizeReset, intervalMs * 3 / 2))
        return 0;
    size = aligned(size);
    _run.lastEncodeSizeReset = rtc::monotonicMs();

    const CodingTrace trace{_traceId};
    const EncodeSize oriented = _swapEncodeSize ? EncodeSize{size.height, size.width} : size;
    if (const int error = _encoder.setEncodeSize(static_cast<uint32_t>(_run.maxFrameRate), oriented, _run.layers)) {
        trace(TraceError, "failed to reset encode size to width %u height %u", size.width, size.height);
        return error;
    }
    trace(TraceStateInfo, "encode size reset to width %u height %u", size.width, size.height);
    takeEncodeSize(size);
    // The encoder was set up anew.
    if (_modes.savingEnabled())
        _encoder.setMode(_modes.mode());
    return 0;
}

int SendOptimizer::ResetToTargetLevel() {
    return _resolutionControl ? ResetEncodeSize(_run.level, 10'000) : -1;
}

uint16_t SendOptimizer::SelectFrameRate(uint32_t kbps) const {
    const auto incoming = static_cast<uint16_t>(std::lround(_run.incomingFrameRate));
    if (!_frameRateControl)
        return incoming;

    uint32_t frameRate = frameRateCarriedBy(kbps, _run.encodeSize.pixels());
    frameRate = _qpFrameRateAdaptation ? correctedForQuality(frameRate) : frameRate + 2;
    if (_run.codecType == SendCodecType::H264Svc)
        frameRate = frameRate * 12 / 10 + 2;

    frameRate = std::min(frameRate, static_cast<uint32_t>(_run.maxFrameRate));
    if (_run.incomingFrameRate > 0)
        frameRate = std::min<uint32_t>(frameRate, incoming);
    frameRate = std::min<uint32_t>(frameRate, _cpu ? std::max(_cpu->FrameRateLimit(), 5) : 30);
    return static_cast<uint16_t>(std::max(frameRate, 1u));
}

/// Fewer frames for a picture that comes out coarse, more for one that comes out fine.
uint32_t SendOptimizer::correctedForQuality(uint32_t frameRate) const {
    const bool vp8 = _run.codecType == SendCodecType::Vp8;
    if (!vp8 && _run.codecType != SendCodecType::H264)
        return frameRate;

    const int figure = vp8 ? _run.avgMv : _run.avgQp;
    int percent = 100;
    if (figure >= (vp8 ? 51 : 30))
        percent = vp8 ? 100 - 2 * std::min(figure - 50, 25) : 10 * std::max(39 - figure, 3);
    else if (figure >= 1 && figure <= (vp8 ? 34 : 24))
        percent = vp8 ? 100 + 2 * std::min(35 - figure, 25) : 100 + 10 * std::min(25 - figure, 5);

    const uint32_t corrected = std::max(frameRate * percent / 100, percent > 100 ? frameRate + 1 : 1);
    CodingTrace{_traceId}(TraceDebug, "MOPT(%s): avgQP %d, ratio %.1f, fps %d", vp8 ? "VP8" : "H264", figure,
                          percent / 100.0, corrected);
    return corrected;
}

} // namespace qivmme
