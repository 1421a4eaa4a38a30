#pragma once

#include <complex>
#include <span>
#include <vector>

namespace qivmme::audio {

/// The bins of a real signal, from 0 to half the sampling rate; the others mirror them.
using Spectrum = std::vector<std::complex<float>>;

/// The discrete Fourier transform of real signals of one size, a power of two from 16 on. The inverse isn't divided by
/// the size.
class Fft {
public:
    explicit Fft(size_t size);

    size_t bins() const { return _size / 2 + 1; }

    /// A shorter signal is padded with zeros.
    Spectrum forward(std::vector<float> signal) const;
    std::vector<float> inverse(const Spectrum& spectrum) const;

    // The same for what runs with every frame: nothing is allocated, and the real and imaginary parts lie apart, so
    // that loops over them can be vectorised.
    void forward(std::span<const float> signal, std::span<float> real, std::span<float> imaginary) const;
    /// Uses the spectrum up.
    void inverse(std::span<float> real, std::span<float> imaginary, std::span<float> signal) const;

private:
    enum class Direction { Forward, Inverse };

    void transform(std::span<const float> signal, std::span<float> real, std::span<float> imaginary) const;
    void fold(std::span<float> real, std::span<float> imaginary, Direction direction) const;

    size_t _size;
    /// The place in the signal of each four points that are joined first.
    std::vector<size_t> _order;
    /// What turns the points in each later pass, and in the fold.
    std::vector<float> _turns;
    std::vector<float> _foldTurns;
};

} // namespace qivmme::audio
