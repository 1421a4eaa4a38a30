#include "rtc/media/sound/Fft.h"

#include <algorithm>
#include <numbers>

namespace qivmme::audio {

Fft::Fft(size_t size) : _size(size), _twiddles(size / 2), _bitReversed(size) {
    for (size_t i = 0; i < size / 2; ++i)
        _twiddles[i] = std::polar(1.0, -2 * std::numbers::pi * i / size);
    for (size_t i = 1; i < size; ++i)
        _bitReversed[i] = _bitReversed[i / 2] / 2 + i % 2 * (size / 2);
}

Spectrum Fft::forward(const std::vector<float>& signal) const {
    Spectrum values(signal.begin(), signal.end());
    values.resize(_size);
    transform(values);
    return values;
}

std::vector<float> Fft::inverse(Spectrum spectrum) const {
    // The inverse is the forward transform with the frequencies negated.
    std::reverse(spectrum.begin() + 1, spectrum.end());
    transform(spectrum);
    std::vector<float> signal(_size);
    std::ranges::transform(spectrum, signal.begin(), [](std::complex<float> value) { return value.real(); });
    return signal;
}

void Fft::transform(Spectrum& values) const {
    for (size_t i = 0; i < _size; ++i)
        if (i < _bitReversed[i])
            std::swap(values[i], values[_bitReversed[i]]);
    for (size_t half = 1; half < _size; half *= 2) {
        const size_t stride = _size / (2 * half);
        for (size_t start = 0; start < _size; start += 2 * half) {
            for (size_t i = 0; i < half; ++i) {
                const std::complex<float> odd = values[start + half + i] * _twiddles[i * stride];
                values[start + half + i] = values[start + i] - odd;
                values[start + i] += odd;
            }
        }
    }
}

} // namespace qivmme::audio
