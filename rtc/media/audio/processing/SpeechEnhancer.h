#pragma once

#include "rtc/media/api/VoiceTypes.h"
#include "rtc/media/sound/Samples.h"

#include <memory>

struct SpeexEchoState_;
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

/// Reduces noise, suppresses the echo that a canceller has left, and evens out the loudness of one stream. Any of these
/// but a fixed gain delays it by 10 ms; with nothing to do it costs nothing.
class SpeechEnhancer {
public:
    /// `echoFilter` has just been run on the frame, or is null.
    void process(Frame& frame, const EnhancerSettings& settings, SpeexEchoState_* echoFilter = nullptr);
    /// Whether the last frame was speech. Only a frame in which noise was reduced is judged.
    bool heardSpeech() const;

private:
    void configure(const EnhancerSettings& settings, SpeexEchoState_* echoFilter);
    void applyFixedGain(Frame& frame, const AgcConfig& config);

    std::unique_ptr<SpeexPreprocessState_, void (*)(SpeexPreprocessState_*)> _state{nullptr, nullptr};
    float _fixedGain = 1;
};

} // namespace qivmme::audio
