#pragma once

#include "rtc/media/api/VoiceObservers.h"

namespace qivmme {

/// What is done to the microphone's sound, and with "Rx" to what a channel receives. All is off at first.
class VoEAudioProcessing {
public:
    virtual ~VoEAudioProcessing() = default;

    virtual int SetEcStatus(bool on, EcMode mode = EcMode::Unchanged) = 0;
    /// How much the microphone is turned down while the far end speaks and its echo hasn't been learnt yet: 0 (not at
    /// all) to 2.
    virtual int SetEcInitSuppMode(int mode) = 0;
    /// The echo's delay that is assumed until it has been measured.
    virtual int SetDelayOffsetMs(int ms) = 0;
    /// Fails until the delay has been measured.
    virtual int GetEcDelayMetrics(int& medianMs, int& spreadMs) = 0;

    virtual int SetNsStatus(bool on, NsLevel level = NsLevel::Unchanged) = 0;
    virtual int GetNsStatus(bool& on, NsLevel& level) = 0;
    virtual int SetAgcStatus(bool on, AgcMode mode = AgcMode::Unchanged) = 0;
    virtual int SetAgcConfig(const AgcConfig& config) = 0;
    virtual int GetAgcConfig(AgcConfig& config) = 0;

    virtual int SetRxNsStatus(int channel, bool on, NsLevel level = NsLevel::Unchanged) = 0;
    virtual int SetRxAgcStatus(int channel, bool on, AgcMode mode = AgcMode::Unchanged) = 0;
    virtual int SetRxAgcConfig(int channel, const AgcConfig& config) = 0;
    virtual int GetRxAgcConfig(int channel, AgcConfig& config) = 0;

    /// The channels in conference send, along with the microphone, what the others of them receive.
    virtual int SetConfStatus(int channel, bool on) = 0;
    virtual int GetConfStatus(int channel, bool& on) = 0;

    /// Records the microphone as it leaves the echo canceller.
    virtual int StartAecRecording(RecordingSink& sink) = 0;
    virtual int StopAecRecording() = 0;
};

} // namespace qivmme
