#include "rtc/media/audio/processing/ResidualEchoGate.h"

#include <algorithm>
#include <cmath>

namespace qivmme::audio {
namespace {

constexpr float BackgroundRiseDb = 0.02f;
constexpr float AboveBackgroundDb = 6;
constexpr float MaxAttenuationDb = 60;
/// The end of a word is quieter than its beginning.
constexpr int HangoverFrames = 20;

} // namespace

float decibelsOf(const Frame& frame) {
    float energy = 0;
    for (const float sample : frame)
        energy += sample * sample;
    return 10 * std::log10(energy / FrameSamples + 1);
}

void ResidualEchoGate::listen(const Frame& heard) {
    _backgroundDb = std::min(_backgroundDb + BackgroundRiseDb, decibelsOf(heard));
}

void ResidualEchoGate::process(Frame& frame, Near near) {
    const float aboveBackground = decibelsOf(frame) - _backgroundDb;
    const bool wasOpen = _framesToStayOpen > 0;
    _framesToStayOpen = std::max(_framesToStayOpen - 1, 0);
    if (near == Near::InDoubt)
        _framesToStayOpen = 0;
    else if (near == Near::Talks && aboveBackground > AboveBackgroundDb)
        _framesToStayOpen = HangoverFrames;

    const float gain = _framesToStayOpen > 0 ? 1 : factorOfDb(-std::clamp(aboveBackground, 0.f, MaxAttenuationDb));
    // An echo that begins while this is closed must not slip through before the gain has come down.
    const float start = wasOpen ? _gain : std::min(_gain, gain);
    for (int i = 0; i < FrameSamples; ++i)
        frame[i] = toSample(frame[i] * std::lerp(start, gain, float(i + 1) / FrameSamples));
    _gain = gain;
}

} // namespace qivmme::audio
