#include "rtc/media/audio/processing/EchoPhases.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

/// Phases are compared up to 5 kHz, where the echo is heard.
constexpr size_t EndBin = 160;
constexpr int LeastBins = 20;
constexpr float AudibleEcho = 5;

/// The mean cosine of the angle between the phases is 1 for the same, and 0 for any. While both ends talk it is mostly
/// above this. A bin counts the less the more the echo is drowned in it.
constexpr float EvenOdds = 0.25f;
constexpr float MostTrust = 0.3f;
constexpr float LeastTrust = -0.35f;

constexpr int PauseFrames = 30;

} // namespace

void EchoPhases::restart() {
    _trust = LeastTrust;
}

void EchoPhases::look(const EchoSpectra& spectra) {
    int bins = 0;
    float weights = 0;
    float agreement = 0;
    for (size_t bin = EchoSpectra::FirstBin; bin < EndBin; ++bin) {
        const std::complex<float> heard = spectra.heard()[bin];
        const std::complex<float> echo = spectra.echo()[bin];
        const float heardPower = std::norm(heard);
        const float echoPower = std::norm(echo);
        if (echoPower <= AudibleEcho * spectra.background()[bin])
            continue;
        const float product = heard.real() * echo.real() + heard.imag() * echo.imag();
        const float weight = std::min(std::sqrt(echoPower / (heardPower + 1)), 1.f);
        agreement += weight * product / std::sqrt(heardPower * echoPower + 1);
        weights += weight;
        ++bins;
    }
    const bool expected = bins >= LeastBins;
    _quietFrames = expected ? 0 : _quietFrames + 1;
    _agreement = expected ? agreement / weights : 0;
    if (expected)
        _trust = std::clamp(_trust + (agreement - EvenOdds * weights) / float(bins), LeastTrust, MostTrust);
    else if (_quietFrames == PauseFrames)
        restart();
}

} // namespace qivmme::audio
