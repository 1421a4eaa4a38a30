#include "rtc/mvd/stream/StreamEncoder.h"

#include <algorithm>

namespace rtc::mvd {
namespace {

constexpr uint32_t MinBitRate = 10'000;

void raiseToMinimum(uint32_t& bitRate, const char* name) {
    if (bitRate >= MinBitRate)
        return;
    mvdLog.warn("ArsSetParm input %s(%d) is smaller than 10000", name, bitRate);
    bitRate = MinBitRate;
}

} // namespace

int StreamEncoder::ArsSetEnable(bool on) {
    _coding.ars = on && !_stream.transport.reliableUdp;
    return ZOS_OK;
}

int StreamEncoder::ArsSetParm(MvdArsParm range) {
    raiseToMinimum(range.bitRateLow, "br_lo");
    raiseToMinimum(range.bitRateHigh, "br_HI");
    _coding.range = range;
    if (!_coding.ars || _stream.waitsForStart())
        return ZOS_OK;

    qivmme::VideoCodec codec;
    if (failed(_stream.vie.codec.GetSendCodec(_stream.channel, codec), "get send codec."))
        return ZOS_FAILED;
    codec.maxBitrate = range.bitRateHigh / 1000;
    codec.minBitrate = range.bitRateLow / 1000;
    codec.startBitrate = std::min(std::max(codec.startBitrate, codec.minBitrate), codec.maxBitrate);
    if (range.frameRateHigh != 0)
        codec.maxFrameRate = static_cast<int>(range.frameRateHigh);
    if (failed(_stream.vie.codec.SetSendCodec(_stream.channel, codec, false), "set senc codec."))
        return ZOS_FAILED;
    _stream.showAdaptiveRange();
    return ZOS_OK;
}

int StreamEncoder::ArsEnableResize(bool on) {
    _coding.resize = on;
    if (_stream.waitsForStart())
        return ZOS_OK;
    return _stream.show(_stream.vie.codec.EnableResolutionControl(_stream.channel, on), "toggle frame resize.",
                        Row::ResolutionControl, onOff(on));
}

int StreamEncoder::ArsEnableCpuCtrl(bool on) {
    _coding.cpuControl = on;
    if (_stream.waitsForStart())
        return ZOS_OK;
    const int result = _stream.show(_stream.vie.codec.EnableCpuControl(_stream.channel, on), "enable CPU control.",
                                    Row::CpuControl, onOff(on));
    if (result == ZOS_OK && _coding.cpuTarget != 0)
        _stream.vie.codec.SetCpuControlTarget(_stream.channel, _coding.cpuTarget, _coding.cpuTarget);
    return result;
}

int StreamEncoder::ArsSetCpuCtrlTgt(uint32_t percent) {
    const int target = _coding.cpuTarget = static_cast<int>(std::min(percent, 100u));
    if (_stream.waitsForStart())
        return ZOS_OK;
    return _stream.show(_stream.vie.codec.SetCpuControlTarget(_stream.channel, target, target),
                        "set CPU control target", Row::CpuTarget, target);
}

int StreamEncoder::ArsEnableFrCtrl(bool on) {
    _coding.frameRateControl = on;
    if (_stream.waitsForStart())
        return ZOS_OK;
    return _stream.show(_stream.vie.codec.EnableFrameDropper(_stream.channel, on), "enable frame dropper.",
                        Row::FrameRateControl, onOff(on));
}

int StreamEncoder::ArsSetMode(uint32_t mode) {
    _coding.qualityMode = mode;
    if (_stream.waitsForStart())
        return ZOS_OK;
    return checked(_stream.vie.codec.PreferSpatialOverTemporal(_stream.channel, mode == 0), "set video quality mode.");
}

int StreamEncoder::ArsEnableBem(bool on) {
    if (_stream.isRunning())
        return refuse("when running.");
    _coding.saveBitrate = on;
    return ZOS_OK;
}

int StreamEncoder::RUdpSetRate(uint32_t kbps) {
    if (!_stream.transport.reliableUdp) {
        mvdLog.info("%s rudp disable,setrate failed.", __func__);
        return ZOS_FAILED;
    }
    if (_stream.skipsEngine())
        return ZOS_OK;
    kbps = std::min(std::max(kbps, _coding.range.bitRateLow / 1000), _coding.range.bitRateHigh / 1000);
    _stream.vie.codec.RUdpSetParm(_stream.channel, true, kbps);
    return ZOS_OK;
}

int StreamEncoder::SetEncoderSendLevel(bool keyFrame, uint32_t levels) {
    if (!_stream.skipsEngine())
        _stream.vie.codec.SetEncoderSendLevel(_stream.channel, keyFrame, levels);
    return ZOS_OK;
}

int StreamEncoder::ConcealError(bool on) {
    if (_stream.isRunning())
        return refuse("when running.");
    _coding.concealment = on;
    return ZOS_OK;
}

int StreamEncoder::applyColor() const {
    return _stream.vie.unless(_coding.color ? qivmme::ViEColorEnhancementAlreadyOn
                                            : qivmme::ViEColorEnhancementAlreadyOff,
                              _stream.vie.image.EnableColorEnhancement(_stream.channel, _coding.color));
}

int StreamEncoder::EnhanceColor(bool on) {
    _coding.color = on;
    if (_stream.waitsForStart())
        return ZOS_OK;
    const char* const step = on ? "enable color enhancement" : "disable color enhancement";
    if (applyColor() != 0)
        return refuse(step);
    mvdLog.debug("%s %s", __func__, step);
    _stream.show(Row::EnhanceColor, onOff(on));
    return ZOS_OK;
}

int StreamEncoder::EnhanceBrightness(bool on) {
    if (!_stream.skipsEngine() && _stream.show(_stream.vie.codec.EnhanceBrightness(_stream.channel, on),
                                               "Enhancement of Brightness.", Row::BoostBrightness, onOff(on)) != ZOS_OK)
        return ZOS_FAILED;
    _coding.brightness = on;
    return ZOS_OK;
}

int StreamEncoder::EnhanceContrast(bool on) {
    if (!_stream.skipsEngine() && _stream.show(_stream.vie.codec.EnhanceContrast(_stream.channel, on),
                                               "Contrast Enhancement.", Row::BoostContrast, onOff(on)) != ZOS_OK)
        return ZOS_FAILED;
    _coding.contrast = on;
    return ZOS_OK;
}

int StreamEncoder::EnableAdaptiveAspect(bool on, float ratio) {
    _coding.adaptiveAspect = on;
    _coding.aspectRatio = ratio;
    if (_stream.skipsEngine())
        return ZOS_OK;
    return checked(_stream.vie.codec.EnableAdaptiveAspect(_stream.channel, on, ratio), "set adaptive aspect.");
}

void StreamEncoder::applySettings() {
    qivmme::ViECodec& engine = _stream.vie.codec;
    const int channel = _stream.channel;
    noteSwitch(applyColor(), _coding.color, "color enhancement.");
    noteSwitch(engine.EnhanceBrightness(channel, _coding.brightness), _coding.brightness, "bright enhancement.");
    noteSwitch(engine.EnhanceContrast(channel, _coding.contrast), _coding.contrast, "contrast enhancement.");
    if (engine.EnableBrSaveMode(channel, _coding.saveBitrate) != 0)
        mvdLog.error("StrmApplySettings toggle bitrate save mode failed.");
    noteSwitch(engine.EnableAdaptiveAspect(channel, _coding.adaptiveAspect, _coding.aspectRatio),
               _coding.adaptiveAspect, "enable adaptive aspect.");
    noteSwitch(engine.SetKeyFrameRequestCallbackStatus(channel, true), true, "key frame request callback status.");

    _stream.show(Row::EnhanceColor, onOff(_coding.color));
    _stream.show(Row::BoostBrightness, onOff(_coding.brightness));
    _stream.show(Row::BoostContrast, onOff(_coding.contrast));
    _stream.show(Row::BandwidthEfficient, onOff(_coding.saveBitrate));
}

} // namespace rtc::mvd
