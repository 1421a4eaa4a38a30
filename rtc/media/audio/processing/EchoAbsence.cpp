#include "rtc/media/audio/processing/EchoAbsence.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

/// An echo that is expected stands so far above the background, and is missed where the microphone hears so little of
/// it.
constexpr float AudibleEcho = 20;
constexpr float MissingShare = 0.1f;
/// So many of the bins are quiet by chance.
constexpr float MissingByChance = 0.25f;
constexpr float CertainEvidence = 48;
constexpr float MostEvidence = 150;

/// Silence may come from a speaker that is lost for a while. Only a near end as loud as this, against the echo and
/// against the background, is there to be let through.
constexpr float LeastNearEnd = 0.1f;
constexpr float AudibleNearEnd = 10;
/// The last echo of a lost speaker rings on for a while, but it only gets quieter.
constexpr float RisesAgain = 4;

} // namespace

void EchoAbsence::look(const EchoSpectra& spectra) {
    Powers& newestEcho = _echo.emplace_back();
    Powers& newestHeard = _heard.emplace_back();
    for (size_t bin = EchoSpectra::FirstBin; bin < EndBin; ++bin) {
        newestEcho[bin] = std::norm(spectra.echo()[bin]);
        newestHeard[bin] = std::norm(spectra.heard()[bin]);
    }
    if (_heard.size() <= ReachFrames)
        return;
    const Powers heard = _heard.front();
    _heard.pop_front();
    if (_echo.size() <= 2 * ReachFrames)
        return;
    Powers least = _echo.front();
    for (const Powers& echo : _echo)
        std::ranges::transform(least, echo, least.begin(), [](float a, float b) { return std::min(a, b); });
    _echo.pop_front();

    int expected = 0;
    int missing = 0;
    float expectedPower = 0;
    float heardPower = 0;
    float background = 0;
    for (size_t bin = EchoSpectra::FirstBin; bin < EndBin; ++bin) {
        heardPower += heard[bin];
        background += spectra.background()[bin];
        if (least[bin] < AudibleEcho * spectra.background()[bin])
            continue;
        expectedPower += least[bin];
        ++expected;
        missing += heard[bin] < MissingShare * least[bin];
    }
    const float change = float(missing) - MissingByChance * float(expected);
    _leastHeard = std::min(_leastHeard, heardPower);
    const bool nearTalks = heardPower > LeastNearEnd * expectedPower && heardPower > AudibleNearEnd * background &&
                           heardPower > RisesAgain * _leastHeard;
    if (change < 0 || nearTalks)
        _evidence = std::clamp(_evidence + change, 0.f, MostEvidence);
}

bool EchoAbsence::isCertain() const {
    return _evidence > CertainEvidence;
}

} // namespace qivmme::audio
