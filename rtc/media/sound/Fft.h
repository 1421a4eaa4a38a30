#pragma once

#include <complex>
#include <vector>

namespace qivmme::audio {

using Spectrum = std::vector<std::complex<float>>;

/// The discrete Fourier transform of one size, a power of two.
class Fft {
public:
    explicit Fft(size_t size);

    /// A shorter signal is padded with zeros.
    Spectrum forward(const std::vector<float>& signal) const;
    /// The real part, not divided by the size.
    std::vector<float> inverse(Spectrum spectrum) const;

    /// Both in place, with as many values as the size, and not divided by it.
    void transform(Spectrum& values) const;
    void invert(Spectrum& values) const;

private:
    size_t _size;
    Spectrum _twiddles;
    std::vector<size_t> _bitReversed;
};

} // namespace qivmme::audio
