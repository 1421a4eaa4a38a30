#include "rtc/mvc/stream/StreamProcessing.h"

namespace rtc::mvc {

using qivmme::AgcConfig;
using qivmme::AgcMode;
using qivmme::NsLevel;

namespace {

constexpr AgcMode agcModeOf(uint32_t mode) {
    return mode == MVC_RX_AGC_ADAPTIVE ? AgcMode::Digital : AgcMode::Fixed;
}

} // namespace

int StreamProcessing::DspSetRxAnrEnable(bool enable) {
    return _channel.apply(_settings.rxAnrEnable, enable, "set rx anr.", [&](int channel) {
        if (enable && _settings.rxAnrMode > MVC_ANR_VERY_HIGH)
            _settings.rxAnrMode = MVC_ANR_LOW;
        return _processing.SetRxNsStatus(channel, enable, enable ? nsLevelOf(_settings.rxAnrMode) : NsLevel::Unchanged);
    });
}

int StreamProcessing::DspSetRxAnrMode(uint32_t mode) {
    if (_channel.isLive() && _settings.rxAnrEnable) {
        if (mode > MVC_ANR_VERY_HIGH)
            return mvcLog.failure("%s invalid rx anr mode(%d).", __func__, mode);
        if (failed(_processing.SetRxNsStatus(_channel.number, true, nsLevelOf(mode)), "set rx anr."))
            return ZOS_FAILED;
    }
    _settings.rxAnrMode = mode;
    return ZOS_OK;
}

int StreamProcessing::DspSetRxAgcEnable(bool enable) {
    return _channel.apply(_settings.rxAgcEnable, enable, "set rx agc.", [&](int channel) {
        if (enable && _settings.rxAgcMode > MVC_RX_AGC_ADAPTIVE)
            _settings.rxAgcMode = MVC_RX_AGC_FIXED;
        return _processing.SetRxAgcStatus(channel, enable,
                                          enable ? agcModeOf(_settings.rxAgcMode) : AgcMode::Unchanged);
    });
}

int StreamProcessing::DspSetRxAgcMode(uint32_t mode) {
    if (_channel.isLive() && _settings.rxAgcEnable) {
        if (mode > MVC_RX_AGC_ADAPTIVE)
            return mvcLog.failure("%s invalid rx agc mode(%d).", __func__, mode);
        if (failed(_processing.SetRxAgcStatus(_channel.number, true, agcModeOf(mode)), "set rx agc."))
            return ZOS_FAILED;
    }
    _settings.rxAgcMode = mode;
    return ZOS_OK;
}

int StreamProcessing::DspSetRxAgcTgt(uint32_t target) {
    constexpr int CompressionGainDb = 15;
    return _channel.apply(_settings.rxAgcTarget, target, "set rx agc target", [&](int channel) {
        return _processing.SetRxAgcConfig(channel, {.targetLevel = int(target), .compressionGain = CompressionGainDb});
    });
}

int StreamProcessing::DspGetRxAgcTgt(uint32_t& target) const {
    AgcConfig config;
    const int result = checked(_processing.GetRxAgcConfig(_channel.number, config), "get rx agc target");
    target = result == ZOS_OK ? config.targetLevel : AgcConfig().targetLevel;
    return result;
}

int StreamProcessing::DspSetVadEnable(bool enable) {
    const int result = _channel.apply(_settings.vadEnable, enable, "set vad", [&](int channel) {
        return _channel.engine.codec().SetVADStatus(channel, enable);
    });
    if (result == ZOS_OK && _channel.isLive())
        showVad();
    return result;
}

int StreamProcessing::DspSetVadMode(uint32_t mode) {
    const bool inUse = _channel.isLive() && _settings.vadEnable;
    if (inUse && failed(_channel.engine.codec().SetVADStatus(_channel.number, true), "set vad"))
        return ZOS_FAILED;
    _settings.vadMode = mode;
    if (inUse)
        showVad();
    return ZOS_OK;
}

int StreamProcessing::SpkSetScale(float scale) {
    return _channel.apply(_settings.speakerScale, std::optional(scale), "set speaker scale.", [&](int channel) {
        return _channel.engine.volumeControl().SetChannelOutputVolumeScaling(channel, scale);
    });
}

int StreamProcessing::MicSetScale(float scale) {
    return _channel.apply(_settings.microphoneScale, std::optional(scale), "set mic scale.", [&](int channel) {
        return _channel.engine.volumeControl().SetChannelInputVolumeScaling(channel, scale);
    });
}

int StreamProcessing::SetConf(bool on) {
    const int result = _channel.apply(_settings.conference, on, "set conference status.",
                                      [&](int channel) { return _processing.SetConfStatus(channel, on); });
    if (result == ZOS_OK && on && _channel.isLive()) {
        DspSetRxAgcEnable(false);
        _microphone.DspSetAgcEnable(false);
    }
    return result;
}

int StreamProcessing::GetConf(bool& on) const {
    if (_channel.isMissing())
        return ZOS_FAILED;
    return checked(_processing.GetConfStatus(_channel.number, on), "get conference status.");
}

void StreamProcessing::reapplyForNewCodec() {
    _channel.engine.codec().SetVADStatus(_channel.number, _settings.vadEnable);
    showVad();
    _processing.SetRxAgcStatus(_channel.number, _settings.rxAgcEnable);
    if (AgcConfig config; _processing.GetRxAgcConfig(_channel.number, config) == 0) {
        config.targetLevel = int(_settings.rxAgcTarget);
        _processing.SetRxAgcConfig(_channel.number, config);
    }
}

void StreamProcessing::showVad() {
    _channel.text.setSwitch(row::Vad, _settings.vadEnable);
    _channel.showModeName(row::VadMode, MME_VAD_MODES, _settings.vadMode);
}

} // namespace rtc::mvc
