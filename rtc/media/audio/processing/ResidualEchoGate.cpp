#include "rtc/media/audio/processing/ResidualEchoGate.h"

#include <algorithm>
#include <cmath>

namespace qivmme::audio {
namespace {

// All in dB, the steps for each frame.
constexpr float EchoFall = 1.5f;
constexpr float LeakRise = 0.02f;
constexpr float LeakFall = 0.05f;
constexpr float BackgroundRise = 0.02f;
constexpr float NearAboveLeak = 16;
/// Against the echo: sound as loud as this always passes.
constexpr float SurelyNear = -10;
constexpr float EchoAboveBackground = 20;
constexpr float MaxAttenuation = 24;

constexpr int HangoverFrames = 6;
constexpr int SuccessMemoryFrames = 20;

float decibelsOf(float energy) {
    return 10 * std::log10(energy / FrameSamples + 1);
}

} // namespace

void ResidualEchoGate::process(const Frame& heard, Frame& filtered) {
    float echoEnergy = 0;
    float leftEnergy = 0;
    for (int i = 0; i < FrameSamples; ++i) {
        const auto echo = float(heard[i] - filtered[i]);
        echoEnergy += echo * echo;
        leftEnergy += float(filtered[i] * filtered[i]);
    }
    const float left = decibelsOf(leftEnergy);
    _echo = std::max(decibelsOf(echoEnergy), _echo - EchoFall);
    _background = std::min(_background + BackgroundRise, left);

    const float leak = left - _echo;
    if (leak < SurelyNear)
        _usualLeak += leak > _usualLeak ? LeakRise : -LeakFall;
    if (_echo > _background + EchoAboveBackground)
        _successRate = std::lerp(_successRate, leak < SurelyNear ? 1.f : 0.f, 1.f / SuccessMemoryFrames);
    const bool nearTalks = leak > std::min(_usualLeak + NearAboveLeak, SurelyNear);
    _framesToStayOpen = nearTalks ? HangoverFrames : std::max(_framesToStayOpen - 1, 0);

    const float gain = _framesToStayOpen > 0 ? 1 : factorOfDb(-std::min(left - _background, MaxAttenuation));
    for (int i = 0; i < FrameSamples; ++i)
        filtered[i] = toSample(filtered[i] * std::lerp(_gain, gain, float(i + 1) / FrameSamples));
    _gain = gain;
}

} // namespace qivmme::audio
