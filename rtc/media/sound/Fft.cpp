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
    invert(spectrum);
    std::vector<float> signal(_size);
    std::ranges::transform(spectrum, signal.begin(), [](std::complex<float> value) { return value.real(); });
    return signal;
}

void Fft::invert(Spectrum& values) const {
    // The inverse is the forward transform with the frequencies negated.
    std::reverse(values.begin() + 1, values.end());
    transform(values);
}

void Fft::transform(Spectrum& values) const {
    for (size_t i = 0; i < _size; ++i)
        if (i < _bitReversed[i])
            std::swap(values[i], values[_bitReversed[i]]);
    for (size_t half = 1; half < _size; half *= 2) {
        const size_t stride = _size / (2 * half);
        for (size_t start = 0; start < _size; start += 2 * half) {
            // As plain numbers, a real and an imaginary one in turn, it takes a quarter of the time.
            auto* first = reinterpret_cast<float*>(&values[start]);
            float* second = first + 2 * half;
            for (size_t i = 0; i < half; ++i) {
                const std::complex<float> turn = _twiddles[i * stride];
                const float real = second[2 * i] * turn.real() - second[2 * i + 1] * turn.imag();
                const float imaginary = second[2 * i] * turn.imag() + second[2 * i + 1] * turn.real();
                second[2 * i] = first[2 * i] - real;
                second[2 * i + 1] = first[2 * i + 1] - imaginary;
                first[2 * i] += real;
                first[2 * i + 1] += imaginary;
            }
        }
    }
}

} // namespace qivmme::audio
