#pragma once

#include "rtc/media/sound/Fft.h"

namespace qivmme::audio {

/// By how much the phase of `signal` is ahead of that of `reference`, as a unit vector for each bin from `firstBin` up
/// to `endBin`; the others are 0. Without the magnitudes a voice's strong harmonics count no more than the rest, so
/// the correlation that this stands for has one sharp peak (the "phase transform").
inline Spectrum crossPhase(const Spectrum& signal, const Spectrum& reference, size_t firstBin, size_t endBin) {
    Spectrum phases(signal.size());
    for (size_t bin = firstBin; bin < endBin; ++bin) {
        const std::complex<float> cross = signal[bin] * std::conj(reference[bin]);
        phases[bin] = cross / (std::abs(cross) + 1);
    }
    return phases;
}

/// Measures small shifts, to a fraction of a sample, between blocks of sound. It looks at 200 Hz to 4 kHz.
struct ShiftMeter {
    static constexpr size_t BlockLength = 4096;
    static constexpr size_t FirstBin = 50;
    static constexpr size_t EndBin = 1024;

    struct Shift {
        double samples;
        /// How well the phases fit it: the sum over all bins.
        double match;
    };

    /// The shift within `range` samples of `around` by which the signal is ahead of its reference.
    static Shift find(const Spectrum& phases, double around, double range);
    /// What the shift does to a bin, taken back.
    static std::complex<float> turnBack(size_t bin, double shift);
};

} // namespace qivmme::audio
