#include "rtc/media/audio/processing/ResidualEchoFilter.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

constexpr float Memory = 0.5f;
/// The rest of an echo varies: so many times its likely power is taken off.
constexpr float Oversubtraction = 2;
/// What is quieter by more than 10 dB is missed in the near talker's words.
constexpr float LeastGain = 0.32f;

} // namespace

void ResidualEchoFilter::process(Frame& frame, const EchoSpectra::Powers& left, const EchoSpectra::Powers& rest,
                                 bool nearTalks) {
    std::copy(_sound.end() - (Taps - 1), _sound.end(), _sound.begin());
    std::ranges::copy(frame, _sound.begin() + Taps - 1);
    const Response response = responseFor(left, rest, nearTalks ? Memory : 0);
    // A tap's place in the array is how old its sample is.
    std::array<float, FrameSamples> before{};
    std::array<float, FrameSamples> after{};
    for (size_t tap = 0; tap < Taps; ++tap) {
        const float* sound = &_sound[Taps - 1 - tap];
        for (size_t i = 0; i < FrameSamples; ++i) {
            before[i] += _response[tap] * sound[i];
            after[i] += response[tap] * sound[i];
        }
    }
    for (size_t i = 0; i < FrameSamples; ++i)
        frame[i] = toSample(std::lerp(before[i], after[i], float(i + 1) / FrameSamples));
    _response = response;
}

// The real cepstrum of the gains, folded onto its positive side, is that of the minimum-phase response.
ResidualEchoFilter::Response ResidualEchoFilter::responseFor(const EchoSpectra::Powers& left,
                                                             const EchoSpectra::Powers& rest, float memory) {
    constexpr size_t BinsPerBand = EchoSpectra::Size / Size;
    std::array<float, Size / 2 + 1> real;
    std::array<float, Size / 2 + 1> imaginary{};
    for (size_t band = 0; band <= Size / 2; ++band) {
        const size_t first = std::clamp(band * BinsPerBand, EchoSpectra::FirstBin, EchoSpectra::EndBin - BinsPerBand);
        float leftPower = 0;
        float restPower = 0;
        for (size_t bin = first; bin < first + BinsPerBand; ++bin) {
            leftPower += left[bin];
            restPower += rest[bin];
        }
        _left[band] = std::lerp(leftPower, _left[band], memory);
        _rest[band] = std::lerp(restPower, _rest[band], memory);
        real[band] = std::log(std::max(1 - Oversubtraction * _rest[band] / (_left[band] + 1), LeastGain)) / Size;
    }
    std::array<float, Size> samples;
    _fft.inverse(real, imaginary, samples);
    for (size_t i = 1; i < Size / 2; ++i) {
        samples[i] *= 2;
        samples[Size - i] = 0;
    }
    _fft.forward(samples, real, imaginary);
    for (size_t band = 0; band <= Size / 2; ++band) {
        const std::complex<float> gain = std::polar(std::exp(real[band]) / Size, imaginary[band]);
        real[band] = gain.real();
        imaginary[band] = gain.imag();
    }
    _fft.inverse(real, imaginary, samples);
    Response response;
    std::copy_n(samples.begin(), Taps, response.begin());
    return response;
}

} // namespace qivmme::audio
