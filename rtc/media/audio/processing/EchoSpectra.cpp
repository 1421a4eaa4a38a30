#include "rtc/media/audio/processing/EchoSpectra.h"

#include "rtc/media/audio/processing/SoundHistory.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

constexpr float LeastBackground = 100;
constexpr float BackgroundRise = 1.005f;
constexpr float HeardMemory = 0.85f;

} // namespace

EchoSpectra::EchoSpectra() : _window(2 * FrameSamples, WindowPeak) {
    _background.fill(std::numeric_limits<float>::max());
    taper(_window);
}

void EchoSpectra::Sound::add(const EchoFilter::Block& newest) {
    std::copy(_samples.begin() + FrameSamples, _samples.end(), _samples.begin());
    std::ranges::transform(newest, _samples.begin() + FrameSamples,
                           [this](float sample) { return PlayedSpectra::emphasise(sample, _last); });
}

void EchoSpectra::transform(const Sound& sound, Bins& bins) const {
    std::array<float, Size> windowed{};
    std::ranges::transform(sound._samples, _window, windowed.begin(), std::multiplies<>());
    std::array<float, Size / 2 + 1> real;
    std::array<float, Size / 2 + 1> imaginary;
    _fft.forward(windowed, real, imaginary);
    for (size_t bin = FirstBin; bin < EndBin; ++bin)
        bins[bin] = {real[bin], imaginary[bin]};
}

void EchoSpectra::look(const Frame& heard, const Sound& echo, const Sound& distortion) {
    EchoFilter::Block samples;
    std::ranges::copy(heard, samples.begin());
    _heardSound.add(samples);
    _framesSinceOverload = peakOf(heard) == INT16_MAX ? 0 : _framesSinceOverload + 1;
    transform(_heardSound, _heard);
    transform(echo, _echo);
    transform(distortion, _distortion);
    _common = 0;
    _heardSum = 0;
    _echoSum = 0;
    for (size_t bin = FirstBin; bin < EndBin; ++bin) {
        _common += _heard[bin].real() * _echo[bin].real() + _heard[bin].imag() * _echo[bin].imag();
        _heardSum += std::norm(_heard[bin]);
        _echoSum += std::norm(_echo[bin]);
    }
    // A microphone that is switched off gives zeros, which are no background.
    if (_heardSum == 0)
        return;
    for (size_t bin = FirstBin; bin < EndBin; ++bin) {
        _heardPower[bin] = std::lerp(std::norm(_heard[bin]), _heardPower[bin], HeardMemory);
        _background[bin] = std::max(std::min(_heardPower[bin], BackgroundRise * _background[bin]), LeastBackground);
    }
}

} // namespace qivmme::audio
