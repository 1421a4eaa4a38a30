#include "rtc/mvc/engine/MicrophoneProcessing.h"

#include "rtc/mvc/engine/Refusals.h"

#include <array>

namespace rtc::mvc {

using qivmme::AgcMode;
using qivmme::EcMode;
using qivmme::NsLevel;

int MicrophoneProcessing::startAec(uint32_t mode) {
    if (mode == MVC_AEC_OS) {
        _processing.SetEcStatus(false);
        return _hardware.EnableBuiltInAEC(true);
    }
    constexpr std::array EngineModes{EcMode::Normal,      EcMode::Unchanged,   EcMode::Aes,
                                     EcMode::AdaptiveFde, EcMode::AdaptiveSde, EcMode::Fraunhofer};
    _hardware.EnableBuiltInAEC(false);
    return _processing.SetEcStatus(true, EngineModes.at(mode));
}

int MicrophoneProcessing::DspSetAecEnable(bool enable) {
    if (enable) {
        if (_aecMode > MVC_AEC_FRAUNHOFER)
            _aecMode = MVC_AEC_AES;
        if (failed(startAec(_aecMode), _aecMode == MVC_AEC_OS ? "set os aec." : "set engine aec sde."))
            return ZOS_FAILED;
    } else {
        if (_hardware.EnableBuiltInAEC(false) != 0)
            refuse("disable os aec");
        if (_processing.SetEcStatus(false) != 0)
            refuse("disable engine aec");
    }
    _aecEnable = enable;
    return ZOS_OK;
}

int MicrophoneProcessing::DspSetAecMode(uint32_t mode) {
    if (_aecEnable && mode > MVC_AEC_FRAUNHOFER)
        return mvcLog.failure("%s invalid aec mode(%d).", __func__, mode);
    if (_aecEnable && failed(startAec(mode), mode == MVC_AEC_OS ? "set os aec." : "set aec."))
        return ZOS_FAILED;
    _aecMode = mode;
    return ZOS_OK;
}

int MicrophoneProcessing::DspSetAecInitSuppMode(uint32_t mode) {
    if (mode <= 2)
        _processing.SetEcInitSuppMode(int(mode));
    return ZOS_OK;
}

int MicrophoneProcessing::DspSetAecDelay(int milliseconds) {
    _processing.SetDelayOffsetMs(milliseconds);
    return ZOS_OK;
}

int MicrophoneProcessing::DspGetAecDelay(int& milliseconds) const {
    int spread = 0;
    return checked(_processing.GetEcDelayMetrics(milliseconds, spread), "get aec delay");
}

int MicrophoneProcessing::DspSetAnrEnable(bool enable) {
    if (enable && _anrMode > MVC_ANR_VERY_HIGH)
        _anrMode = MVC_ANR_LOW;
    if (failed(_processing.SetNsStatus(enable, enable ? nsLevelOf(_anrMode) : NsLevel::Unchanged), "set anr."))
        return ZOS_FAILED;
    _anrEnable = enable;
    return ZOS_OK;
}

int MicrophoneProcessing::DspSetAnrMode(uint32_t mode) {
    if (_anrEnable && mode > MVC_ANR_VERY_HIGH)
        return mvcLog.failure("%s invalid anr mode(%d).", __func__, mode);
    if (_anrEnable && failed(_processing.SetNsStatus(true, nsLevelOf(mode)), "set anr."))
        return ZOS_FAILED;
    _anrMode = mode;
    return ZOS_OK;
}

int MicrophoneProcessing::adoptEngineAnrMode() {
    bool on = false;
    NsLevel level{};
    if (_processing.GetNsStatus(on, level) != 0)
        return ZOS_OK;
    if (level < NsLevel::Low || level > NsLevel::VeryHigh)
        return mvcLog.failure("%s invalid anr mode(%d).", "StatFillCfg", int(level));
    _anrMode = uint32_t(level) - uint32_t(NsLevel::Low);
    return ZOS_OK;
}

int MicrophoneProcessing::startAgc(uint32_t mode) {
    if (mode == MVC_AGC_OS) {
        _processing.SetAgcStatus(false);
        return _hardware.SetAGC(true);
    }
    constexpr std::array EngineModes{AgcMode::Analog, AgcMode::Unchanged, AgcMode::Digital, AgcMode::Fixed};
    _hardware.SetAGC(false);
    return mode < EngineModes.size() ? _processing.SetAgcStatus(true, EngineModes[mode]) : 0;
}

int MicrophoneProcessing::DspSetAgcEnable(bool enable) {
    if (enable) {
        const char* action = _agcMode == MVC_AGC_OS      ? "set os agc."
                             : _agcMode == MVC_AGC_FIXED ? "enable agc."
                                                         : "set agc.";
        if (failed(startAgc(_agcMode), action))
            return ZOS_FAILED;
    } else {
        if (_hardware.SetAGC(false) != 0)
            refuse("disable os agc");
        if (_processing.SetAgcStatus(false) != 0)
            refuse("disable engine agc");
    }
    _agcEnable = enable;
    return ZOS_OK;
}

int MicrophoneProcessing::DspSetAgcMode(uint32_t mode) {
    if (_agcEnable && mode > MVC_AGC_FIXED)
        return mvcLog.failure("%s invalid agc mode(%d).", __func__, mode);
    if (_agcEnable && failed(startAgc(mode), "enable agc."))
        return ZOS_FAILED;
    _agcMode = mode;
    return ZOS_OK;
}

int MicrophoneProcessing::DspSetAgcTgt(uint32_t target) {
    qivmme::AgcConfig config;
    if (failed(_processing.GetAgcConfig(config), "set agc target"))
        return ZOS_FAILED;
    config.targetLevel = int(target);
    return checked(_processing.SetAgcConfig(config), "set agc target");
}

int MicrophoneProcessing::DspGetAgcTgt(uint32_t& target) const {
    qivmme::AgcConfig config;
    const int result = checked(_processing.GetAgcConfig(config), "get agc target");
    target = result == ZOS_OK ? config.targetLevel : qivmme::AgcConfig().targetLevel;
    return result;
}

} // namespace rtc::mvc
