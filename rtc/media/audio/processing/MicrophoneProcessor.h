#pragma once

#include "rtc/media/audio/processing/EchoCanceller.h"
#include "rtc/media/audio/processing/SpeechEnhancer.h"

namespace qivmme::audio {

/// What is done to the microphone's sound for all channels, in two steps so that a recording can listen between them.
class MicrophoneProcessor {
public:
    struct Settings {
        bool cancelsEcho = false;
        /// What the engine's user has asked of the system, which has none of it.
        bool builtInEchoCanceller = false;
        bool builtInGainControl = false;
        int initialSuppression = 1;
        int assumedDelayMs = 0;
        EnhancerSettings enhancer;
    };

    Settings& settings() { return _settings; }
    /// What the host has asked for when it started the microphone runs as well.
    void setDeviceWishes(bool cancelsEcho, bool controlsGain);

    void addPlayed(const Frame& frame);
    void cancelEcho(Frame& frame);
    void enhance(Frame& frame);
    /// For a microphone or a speaker that has been opened anew.
    void expectEchoToMove();
    /// While there is no microphone: the next one has an echo of its own.
    void forgetEcho() { _canceller.reset(); }

    std::optional<EchoCanceller::Delay> echoDelay() const { return _canceller ? _canceller->delay() : std::nullopt; }

private:
    Settings _settings;
    bool _deviceCancelsEcho = false;
    bool _deviceControlsGain = false;
    std::optional<EchoCanceller> _canceller;
    SpeechEnhancer _enhancer;
};

} // namespace qivmme::audio
