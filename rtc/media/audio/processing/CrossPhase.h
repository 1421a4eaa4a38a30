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

} // namespace qivmme::audio
