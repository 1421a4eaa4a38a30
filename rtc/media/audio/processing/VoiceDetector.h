#pragma once

#include "rtc/media/audio/processing/SpeechEnhancer.h"

namespace qivmme::audio {

/// Tells speech from pauses, for codecs that can't. A pause begins 300 ms after the last sound of a word.
class VoiceDetector {
public:
    bool isSpeech(Frame frame) {
        constexpr int HangoverFrames = 30;
        constexpr int QuietestSpeechPeak = 60;
        const bool audible = peakOf(frame) >= QuietestSpeechPeak;
        _judge.process(frame, {.reducesNoise = true, .gain = {}});
        _framesSinceSpeech = audible && _judge.heardSpeech() ? 0 : _framesSinceSpeech + 1;
        return _framesSinceSpeech < HangoverFrames;
    }

private:
    SpeechEnhancer _judge;
    int64_t _framesSinceSpeech = 0;
};

} // namespace qivmme::audio
