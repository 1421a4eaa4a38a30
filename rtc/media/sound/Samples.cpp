#include "rtc/media/sound/Samples.h"

#include <algorithm>
#include <cmath>

namespace qivmme::audio {

int16_t toSample(float value) {
    return static_cast<int16_t>(std::lrint(std::clamp(value, -32768.f, 32767.f)));
}

void mixInto(std::span<int16_t> to, SampleSpan sound) {
    const size_t count = std::min(to.size(), sound.size());
    for (size_t i = 0; i < count; ++i)
        to[i] = static_cast<int16_t>(std::clamp(to[i] + sound[i], INT16_MIN, INT16_MAX));
}

void scale(std::span<int16_t> sound, float factor) {
    if (factor == 1)
        return;
    for (int16_t& sample : sound)
        sample = toSample(sample * factor);
}

float factorOfDb(float decibels) {
    return std::pow(10.f, decibels / 20);
}

int peakOf(SampleSpan sound) {
    int peak = 0;
    for (const int sample : sound)
        peak = std::max(peak, std::abs(sample));
    return std::min(peak, INT16_MAX);
}

uint8_t levelOf(SampleSpan sound) {
    constexpr uint8_t Silence = 127;
    double energy = 0;
    for (const double sample : sound)
        energy += sample * sample;
    if (energy == 0)
        return Silence;
    const double decibels = -10 * std::log10(energy / sound.size() / (32768. * 32768.));
    return static_cast<uint8_t>(std::min<long>(std::lround(decibels), Silence));
}

std::span<int16_t> grow(Samples& samples, size_t count) {
    samples.resize(samples.size() + count);
    return std::span(samples).last(count);
}

Frame takeFrame(Samples& from) {
    Frame frame{};
    const auto end = from.begin() + std::min<ptrdiff_t>(std::ssize(from), FrameSamples);
    std::copy(from.begin(), end, frame.begin());
    from.erase(from.begin(), end);
    return frame;
}

} // namespace qivmme::audio
