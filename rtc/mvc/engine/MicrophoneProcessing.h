#pragma once

#include "rtc/media/api/VoiceEngine.h"
#include "rtc/mvc/MvcProcessing.h"

namespace rtc::mvc {

/// Echo cancellation (AEC), noise reduction (ANR) and gain control (AGC) of the microphone, for all streams. The
/// switches and modes are those last asked for and accepted. While a feature is off any mode is stored.
class MicrophoneProcessing {
public:
    explicit MicrophoneProcessing(qivmme::VoiceEngine& engine)
        : _processing(engine.audioProcessing()), _hardware(engine.hardware()) {}

    int DspSetAecEnable(bool enable);
    int DspSetAecMode(uint32_t mode);
    int DspSetAecInitSuppMode(uint32_t mode);
    int DspSetAecDelay(int milliseconds);
    bool DspGetAecEnable() const { return _aecEnable; }
    uint32_t DspGetAecMode() const { return _aecMode; }
    /// As measured.
    int DspGetAecDelay(int& milliseconds) const;

    int DspSetAnrEnable(bool enable);
    int DspSetAnrMode(uint32_t mode);
    bool DspGetAnrEnable() const { return _anrEnable; }
    uint32_t DspGetAnrMode() const { return _anrMode; }
    /// Takes over the mode in which the engine runs; fails for one that has no name here.
    int adoptEngineAnrMode();

    int DspSetAgcEnable(bool enable);
    int DspSetAgcMode(uint32_t mode);
    int DspSetAgcTgt(uint32_t target);
    bool DspGetAgcEnable() const { return _agcEnable; }
    uint32_t DspGetAgcMode() const { return _agcMode; }
    int DspGetAgcTgt(uint32_t& target) const;

private:
    /// Each switches one of the engine's and the system's on, and the other off. They give the engine's code.
    int startAec(uint32_t mode);
    int startAgc(uint32_t mode);

    qivmme::VoEAudioProcessing& _processing;
    qivmme::VoEHardware& _hardware;
    bool _aecEnable = true;
    bool _anrEnable = true;
    bool _agcEnable = true;
    uint32_t _aecMode = MVC_AEC_NORMAL;
    uint32_t _anrMode = MVC_ANR_LOW;
    uint32_t _agcMode = MVC_AGC_ANALOG;
};

/// The engine's level for a valid MVC_ANR_MODE.
constexpr qivmme::NsLevel nsLevelOf(uint32_t mode) {
    return qivmme::NsLevel(uint32_t(qivmme::NsLevel::Low) + mode);
}

} // namespace rtc::mvc
