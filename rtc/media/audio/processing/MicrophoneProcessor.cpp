#include "rtc/media/audio/processing/MicrophoneProcessor.h"

namespace qivmme::audio {

void MicrophoneProcessor::setDeviceWishes(bool cancelsEcho, bool controlsGain) {
    _deviceCancelsEcho = cancelsEcho;
    _deviceControlsGain = controlsGain;
}

void MicrophoneProcessor::addPlayed(const Frame& frame) {
    if (_canceller)
        _canceller->addPlayed(frame);
}

void MicrophoneProcessor::cancelEcho(Frame& frame) {
    constexpr float DbPerSuppressionStep = -18;
    if (!_settings.cancelsEcho && !_settings.builtInEchoCanceller && !_deviceCancelsEcho) {
        forgetEcho();
        return;
    }
    if (!_canceller)
        _canceller.emplace();
    _canceller->assumeDelay(_settings.assumedDelayMs);
    _canceller->setInitialGain(factorOfDb(DbPerSuppressionStep * float(_settings.initialSuppression)));
    _canceller->process(frame);
}

void MicrophoneProcessor::expectEchoToMove() {
    if (_canceller)
        _canceller->expectMove();
}

void MicrophoneProcessor::enhance(Frame& frame) {
    EnhancerSettings settings = _settings.enhancer;
    if ((_settings.builtInGainControl || _deviceControlsGain) && !settings.controlsGain)
        settings.setGainControl(true, AgcMode::Digital);
    _enhancer.process(frame, settings);
}

} // namespace qivmme::audio
