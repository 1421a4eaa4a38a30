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

void ResidualEchoFilter::process(Frame& frame, const EchoSpectra::Powers& left, const EchoSpectra::Powers& rest) {
    std::copy(_sound.end() - (Taps - 1), _sound.end(), _sound.begin());
    std::ranges::copy(frame, _sound.begin() + Taps - 1);
    const Response response = responseFor(left, rest);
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
                                                             const EchoSpectra::Powers& rest) {
    constexpr size_t BinsPerBand = EchoSpectra::Size / Size;
    Spectrum values(Size);
    for (size_t band = 0; band <= Size / 2; ++band) {
        const size_t first = std::clamp(band * BinsPerBand, EchoSpectra::FirstBin, EchoSpectra::EndBin - BinsPerBand);
        float leftPower = 0;
        float restPower = 0;
        for (size_t bin = first; bin < first + BinsPerBand; ++bin) {
            leftPower += left[bin];
            restPower += rest[bin];
        }
        _left[band] = std::lerp(leftPower, _left[band], Memory);
        _rest[band] = std::lerp(restPower, _rest[band], Memory);
        const float gain = std::max(1 - Oversubtraction * _rest[band] / (_left[band] + 1), LeastGain);
        values[band] = values[(Size - band) % Size] = std::log(gain);
    }
    _fft.invert(values);
    for (size_t i = 1; i < Size / 2; ++i) {
        values[i] = 2 * values[i].real();
        values[Size - i] = 0;
    }
    for (std::complex<float>& value : values)
        value /= Size;
    _fft.transform(values);
    std::ranges::transform(values, values.begin(), [](std::complex<float> value) { return std::exp(value); });
    _fft.invert(values);
    Response response;
    for (size_t tap = 0; tap < Taps; ++tap)
        response[tap] = values[tap].real() / Size;
    return response;
}

} // namespace qivmme::audio
