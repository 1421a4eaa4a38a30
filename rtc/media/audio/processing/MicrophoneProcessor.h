#pragma once

#include "rtc/media/audio/processing/EchoCanceller.h"
#include "rtc/media/audio/processing/SpeechEnhancer.h"

namespace qivmme::audio {

/// What is done to the microphone's sound for all channels, in two steps so that a recording can listen between them.
class MicrophoneProcessor {
public:
    struct Settings {
        bool cancelsEcho = false;
        int initialSuppression = 1;
        int assumedDelayMs = 0;
        EnhancerSettings enhancer;
    };

    Settings& settings() { return _settings; }
    /// What has been asked of the system runs as well.
    void standInForSystem(bool cancelsEcho, bool controlsGain);

    void addPlayed(const Frame& frame);
    void cancelEcho(Frame& frame);
    void enhance(Frame& frame);
    /// While there is no microphone: the next one has an echo of its own.
    void forgetEcho() { _canceller.reset(); }

    std::optional<EchoCanceller::Delay> echoDelay() const { return _canceller ? _canceller->delay() : std::nullopt; }

private:
    Settings _settings;
    bool _systemCancelsEcho = false;
    bool _systemControlsGain = false;
    std::optional<EchoCanceller> _canceller;
    SpeechEnhancer _enhancer;
};

} // namespace qivmme::audio
