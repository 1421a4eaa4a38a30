#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace qivmme::audio {

/// Inside the engine all sound is mono at this rate, and moves in frames of 10 ms.
constexpr int SampleRate = 16000;
constexpr int SamplesPerMs = SampleRate / 1000;
constexpr int FrameMs = 10;
constexpr int FrameSamples = FrameMs * SamplesPerMs;

using Frame = std::array<int16_t, FrameSamples>;
using Samples = std::vector<int16_t>;
using SampleSpan = std::span<const int16_t>;

/// Rounds, and clips at full scale.
int16_t toSample(float value);
/// Adds as much of `sound` as `to` has room for.
void mixInto(std::span<int16_t> to, SampleSpan sound);
void scale(std::span<int16_t> sound, float factor);
float factorOfDb(float decibels);

/// 0 to 32767.
int peakOf(SampleSpan sound);
/// The RMS level in dB below full scale, as RFC 6464 has it: 0 is the loudest, 127 silence.
uint8_t levelOf(SampleSpan sound);

inline void append(Samples& to, SampleSpan sound) {
    to.insert(to.end(), sound.begin(), sound.end());
}
/// Makes room for `count` more samples, which are silent, and gives it.
std::span<int16_t> grow(Samples& samples, size_t count);
/// Takes a frame off the front; what is missing of it is silent.
Frame takeFrame(Samples& from);

} // namespace qivmme::audio
