#include "rtc/media/audio/processing/EchoSpectra.h"

#include "rtc/media/audio/processing/SoundHistory.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

constexpr float LeastBackground = 100;
constexpr float BackgroundRise = 1.005f;
constexpr float HeardMemory = 0.85f;

} // namespace

EchoSpectra::EchoSpectra() {
    _background.fill(std::numeric_limits<float>::max());
    taper(_window);
}

void EchoSpectra::add(const Frame& heard, const EchoFilter::Block& predicted) {
    std::copy(_sound.begin() + FrameSamples, _sound.end(), _sound.begin());
    for (size_t i = 0; i < FrameSamples; ++i)
        _sound[FrameSamples + i] =
            EchoFilter::emphasise(std::complex<float>(float(heard[i]), predicted[i]), _lastSample);
    Spectrum both(Size);
    std::ranges::transform(_sound, _window, both.begin(), std::multiplies<>());
    _fft.transform(both);

    _common = 0;
    _heardSum = 0;
    _echoSum = 0;
    for (size_t bin = FirstBin; bin < EndBin; ++bin) {
        const std::complex<float> mirrored = std::conj(both[Size - bin]);
        const std::complex<float> difference = both[bin] - mirrored;
        _heard[bin] = both[bin] + mirrored;
        _echo[bin] = {difference.imag(), -difference.real()};
        _heardPower[bin] = std::lerp(std::norm(_heard[bin]), _heardPower[bin], HeardMemory);
        _background[bin] = std::max(std::min(_heardPower[bin], BackgroundRise * _background[bin]), LeastBackground);
        _common += _heard[bin].real() * _echo[bin].real() + _heard[bin].imag() * _echo[bin].imag();
        _heardSum += std::norm(_heard[bin]);
        _echoSum += std::norm(_echo[bin]);
    }
}

} // namespace qivmme::audio
