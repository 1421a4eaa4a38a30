#pragma once

#include "rtc/media/api/VoiceTypes.h"
#include "rtc/media/sound/Samples.h"

#include <memory>

struct SpeexPreprocessState_;

namespace qivmme::audio {

struct EnhancerSettings {
    bool reducesNoise = false;
    NsLevel noiseLevel = NsLevel::Mid;
    bool controlsGain = false;
    AgcMode gainMode = AgcMode::Digital;
    AgcConfig gain;

    // These give false, and change nothing, for a value out of range.
    bool setNoiseReduction(bool on, NsLevel level);
    bool setGainControl(bool on, AgcMode mode);
    bool setGain(const AgcConfig& config);
};

/// Reduces noise and evens out the loudness of one stream. Any of these but a fixed gain delays it by 10 ms; with
/// nothing to do it costs nothing.
class SpeechEnhancer {
public:
    void process(Frame& frame, const EnhancerSettings& settings);
    /// Whether the last frame was speech. Only a frame in which noise was reduced is judged.
    bool heardSpeech() const;

private:
    void configure(const EnhancerSettings& settings);
    void applyFixedGain(Frame& frame, const AgcConfig& config);

    std::unique_ptr<SpeexPreprocessState_, void (*)(SpeexPreprocessState_*)> _state{nullptr, nullptr};
    float _fixedGain = 1;
};

} // namespace qivmme::audio
