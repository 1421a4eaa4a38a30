#pragma once

#include "rtc/mvc/engine/MicrophoneProcessing.h"
#include "rtc/mvc/stream/StreamChannel.h"

namespace rtc::mvc {

/// What is done to the sound of one stream: noise reduction and gain control of what it receives, voice activity
/// detection, volume factors and conference mixing.
class StreamProcessing {
public:
    /// What was last asked for and accepted.
    struct Settings {
        bool rxAnrEnable = false;
        uint32_t rxAnrMode = MVC_ANR_LOW;
        bool rxAgcEnable = false;
        uint32_t rxAgcMode = MVC_RX_AGC_ADAPTIVE;
        uint32_t rxAgcTarget = 0;
        bool vadEnable = false;
        uint32_t vadMode = 0;
        std::optional<float> speakerScale;
        std::optional<float> microphoneScale;
        bool conference = false;
    };

    StreamProcessing(StreamChannel& channel, MicrophoneProcessing& microphone)
        : _channel(channel), _processing(channel.engine.audioProcessing()), _microphone(microphone) {}

    const Settings& settings() const { return _settings; }

    int DspSetRxAnrEnable(bool enable);
    int DspSetRxAnrMode(uint32_t mode);
    int DspSetRxAgcEnable(bool enable);
    int DspSetRxAgcMode(uint32_t mode);
    int DspSetRxAgcTgt(uint32_t target);
    /// As the engine has it.
    int DspGetRxAgcTgt(uint32_t& target) const;
    int DspSetVadEnable(bool enable);
    int DspSetVadMode(uint32_t mode);

    int SpkSetScale(float scale);
    int MicSetScale(float scale);

    /// Switching it on switches gain control off, the microphone's too.
    int SetConf(bool on);
    int GetConf(bool& on) const;

    /// Tells the engine of voice activity detection and gain control again.
    void reapplyForNewCodec();

private:
    void showVad();

    StreamChannel& _channel;
    qivmme::VoEAudioProcessing& _processing;
    MicrophoneProcessing& _microphone;
    Settings _settings;
};

} // namespace rtc::mvc
