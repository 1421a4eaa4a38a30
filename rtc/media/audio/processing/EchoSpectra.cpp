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

void EchoSpectra::transform(Sound& sound, const EchoFilter::Block& newest, Bins& bins) const {
    std::copy(sound.samples.begin() + FrameSamples, sound.samples.end(), sound.samples.begin());
    std::ranges::transform(newest, sound.samples.begin() + FrameSamples,
                           [&](float sample) { return PlayedSpectra::emphasise(sample, sound.last); });
    std::array<float, Size> windowed{};
    std::ranges::transform(sound.samples, _window, windowed.begin(), std::multiplies<>());
    std::array<float, Size / 2 + 1> real;
    std::array<float, Size / 2 + 1> imaginary;
    _fft.forward(windowed, real, imaginary);
    for (size_t bin = FirstBin; bin < EndBin; ++bin)
        bins[bin] = {real[bin], imaginary[bin]};
}

void EchoSpectra::forgetEcho() {
    _echoSound = {};
    _distortionSound = {};
}

void EchoSpectra::add(const Frame& heard, const EchoFilter::Block& predicted, const EchoFilter::Block& distortion) {
    EchoFilter::Block samples;
    std::ranges::copy(heard, samples.begin());
    transform(_heardSound, samples, _heard);
    transform(_echoSound, predicted, _echo);
    transform(_distortionSound, distortion, _distortion);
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
