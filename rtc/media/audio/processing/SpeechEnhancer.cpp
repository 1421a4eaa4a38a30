#include "rtc/media/audio/processing/SpeechEnhancer.h"

#include <algorithm>
#include <speex/speex_preprocess.h>

namespace qivmme::audio {
namespace {

/// The library's target is a loudness, which lies about so far below the peaks of speech.
constexpr int PeaksAboveLoudnessDb = 9;

int noiseSuppressionDb(NsLevel level) {
    constexpr int Decibels[] = {-8, -13, -18, -25};
    return Decibels[int(level) - int(NsLevel::Low)];
}

bool adaptsGain(const EnhancerSettings& settings) {
    return settings.controlsGain && settings.gainMode != AgcMode::Fixed;
}

} // namespace

bool EnhancerSettings::setNoiseReduction(bool on, NsLevel level) {
    if (level != NsLevel::Unchanged && (level < NsLevel::Low || level > NsLevel::VeryHigh))
        return false;
    reducesNoise = on;
    if (level != NsLevel::Unchanged)
        noiseLevel = level;
    return true;
}

bool EnhancerSettings::setGainControl(bool on, AgcMode mode) {
    if (mode != AgcMode::Unchanged && (mode < AgcMode::Analog || mode > AgcMode::Fixed))
        return false;
    controlsGain = on;
    if (mode != AgcMode::Unchanged)
        gainMode = mode;
    return true;
}

bool EnhancerSettings::setGain(const AgcConfig& config) {
    if (config.targetLevel < 0 || config.targetLevel > 31 || config.compressionGain < 0 || config.compressionGain > 90)
        return false;
    gain = config;
    return true;
}

void SpeechEnhancer::process(Frame& frame, const EnhancerSettings& settings) {
    if (settings.reducesNoise || adaptsGain(settings)) {
        if (!_state)
            _state = {speex_preprocess_state_init(FrameSamples, SampleRate), speex_preprocess_state_destroy};
        configure(settings);
        speex_preprocess_run(_state.get(), frame.data());
    } else {
        _state.reset();
    }
    if (settings.controlsGain && !adaptsGain(settings))
        applyFixedGain(frame, settings.gain);
}

void SpeechEnhancer::configure(const EnhancerSettings& settings) {
    const auto set = [this](int request, auto value) { speex_preprocess_ctl(_state.get(), request, &value); };
    set(SPEEX_PREPROCESS_SET_DENOISE, int{settings.reducesNoise});
    set(SPEEX_PREPROCESS_SET_NOISE_SUPPRESS, settings.reducesNoise ? noiseSuppressionDb(settings.noiseLevel) : 0);
    set(SPEEX_PREPROCESS_SET_AGC, int{adaptsGain(settings)});
    set(SPEEX_PREPROCESS_SET_AGC_LEVEL, 32768 * factorOfDb(-float(settings.gain.targetLevel + PeaksAboveLoudnessDb)));
    set(SPEEX_PREPROCESS_SET_AGC_MAX_GAIN, settings.gain.compressionGain);
}

// The gain gives way at once to a peak that would pass the target, and comes back by 10 dB a second.
void SpeechEnhancer::applyFixedGain(Frame& frame, const AgcConfig& config) {
    const float ceiling = 32767 * factorOfDb(-float(config.targetLevel)) / float(std::max(peakOf(frame), 1));
    _fixedGain = std::min({_fixedGain * factorOfDb(0.1f), factorOfDb(float(config.compressionGain)), ceiling});
    scale(frame, _fixedGain);
}

bool SpeechEnhancer::heardSpeech() const {
    int percent = 0;
    if (_state)
        speex_preprocess_ctl(_state.get(), SPEEX_PREPROCESS_GET_PROB, &percent);
    return percent >= 35;
}

} // namespace qivmme::audio
