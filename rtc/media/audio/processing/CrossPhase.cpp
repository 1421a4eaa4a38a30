#include "rtc/media/audio/processing/CrossPhase.h"

#include <algorithm>
#include <numbers>

namespace qivmme::audio {
namespace {

constexpr double SearchStep = 0.5;

double matchAt(const Spectrum& phases, double shift) {
    const std::complex<float> step = ShiftMeter::turnBack(1, shift);
    std::complex<float> turn = ShiftMeter::turnBack(ShiftMeter::FirstBin, shift);
    double match = 0;
    for (size_t bin = ShiftMeter::FirstBin; bin < ShiftMeter::EndBin; ++bin, turn *= step)
        match += phases[bin].real() * turn.real() - phases[bin].imag() * turn.imag();
    return match;
}

/// The top of the parabola through the matches at and beside `shift`.
double refined(const Spectrum& phases, double shift, double step) {
    const double before = matchAt(phases, shift - step);
    const double after = matchAt(phases, shift + step);
    const double bend = 2 * matchAt(phases, shift) - before - after;
    return bend > 0 ? shift + step * std::clamp((after - before) / (2 * bend), -1.0, 1.0) : shift;
}

} // namespace

ShiftMeter::Shift ShiftMeter::find(const Spectrum& phases, double around, double range) {
    Shift best{around, 0};
    for (double shift = around - range; shift <= around + range; shift += SearchStep)
        if (const double match = matchAt(phases, shift); match > best.match)
            best = {shift, match};
    best.samples = refined(phases, refined(phases, best.samples, SearchStep), SearchStep / 4);
    return best;
}

std::complex<float> ShiftMeter::turnBack(size_t bin, double shift) {
    constexpr double RadiansPerBin = 2 * std::numbers::pi / BlockLength;
    return std::polar(1.f, static_cast<float>(-RadiansPerBin * double(bin) * shift));
}

} // namespace qivmme::audio
