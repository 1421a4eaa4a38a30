#include "rtc/media/audio/processing/NearEnd.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

/// From one frame to the next.
constexpr float Ringing = 0.8f;
/// Of the mean power, in each bin.
constexpr float Distortion = 0.1f;
/// Distortion that is known is predicted only roughly, so more of it is left than of the rest of the echo.
constexpr float VagueDistortion = 8;

constexpr float MostLeft = 0.5f;
constexpr float UsualMemory = 0.97f;
/// A near talker who hasn't been noticed must not pass for the echo's rest.
constexpr float UnlikelyRest = 4;
constexpr float FaintRest = 1000;

/// What is left counts as the near end's where it is so far above the echo's likely rest.
constexpr float AboveRest = 8;
/// Of the filter's own uncertainty.
constexpr float LikelyError = 0.25f;
constexpr float PossibleError = 1;
constexpr float LeastShare = 0.3f;
/// A single harmonic, for which the path hadn't been learnt, fills up to ten. The near talker's vowels too may lie in
/// so few, but then they are a good part of all that is heard, and last for longer.
constexpr int ManyBins = 20;
constexpr int FewBins = 3;
constexpr float GoodPart = 0.2f;

/// A talker who begins leaves at first so much of the phases' agreement. After a jump it is less.
constexpr float AgreesAtOnset = 0.5f;
constexpr float NothingButEcho = 0.9f;

/// An echo that is so much louder than predicted, and agrees so well, leaves much but is no near end.
constexpr float MuchLouder = 1.4f;
constexpr float AgreesThoughLouder = 0.65f;
/// The same for an echo that has overloaded the microphone.
constexpr float AgreesThoughOverloaded = 0.65f;

constexpr int EvidenceToTalk = 3 * ManyBins;
constexpr int MemoryFrames = 100;
constexpr int OnsetFrames = 15;

} // namespace

NearEnd::NearEnd() {
    _usualEcho.fill(FaintRest);
    _usualRest.fill(MostLeft * FaintRest);
}

void NearEnd::look(const EchoSpectra& spectra, const EchoFilter& filter, const EchoPhases& phases) {
    const float loudness = std::max(spectra.common() / (spectra.echoPower() + 1), 0.f);
    followEcho(spectra);
    const Rest rest = findRest(spectra, filter, loudness);
    if (phases.hold() && phases.agreement() > NothingButEcho)
        learnRest();

    const bool isLouder = loudness > MuchLouder && phases.agreement() > AgreesThoughLouder;
    const Cause cause = causeOf(rest, spectra, phases, isLouder);
    if (cause == Cause::Overload)
        _rest = _left;
    conclude(cause, rest.bins, isLouder);
}

NearEnd::Cause NearEnd::causeOf(const Rest& rest, const EchoSpectra& spectra, const EchoPhases& phases,
                                bool isLouder) const {
    if (spectra.isOverloaded() && _verdict != Verdict::Talks && phases.agreement() > AgreesThoughOverloaded)
        return Cause::Overload;
    const int leastBins = rest.power > GoodPart * spectra.heardPower() ? FewBins : ManyBins;
    if (rest.share <= LeastShare || rest.bins < leastBins)
        return Cause::None;
    if (isLouder)
        return Cause::Loudness;
    const bool mayHaveJumped = phases.areExpected() && !_presence && phases.agreement() <= AgreesAtOnset;
    return phases.hold() && !mayHaveJumped ? Cause::NearEnd : Cause::Unclear;
}

void NearEnd::conclude(Cause cause, int bins, bool isLouder) {
    _evidence = cause == Cause::NearEnd ? _evidence + std::min(bins, ManyBins) : 0;
    if (_presence)
        ++_presence->framesSinceOnset;
    const bool isNew = !_presence || _presence->framesSinceOnset < OnsetFrames;
    if (_evidence >= (_presence ? FewBins : EvidenceToTalk)) {
        _verdict = Verdict::Talks;
        _presence = {_presence ? _presence->framesSinceOnset : 0, 0};
        return;
    }
    _verdict = isLouder && isNew ? Verdict::LouderEcho : Verdict::Silent;
    if (_presence && ++_presence->framesSinceWord == MemoryFrames)
        _presence.reset();
}

void NearEnd::followEcho(const EchoSpectra& spectra) {
    float mean = 0;
    for (size_t bin = EchoSpectra::FirstBin; bin < EchoSpectra::EndBin; ++bin) {
        const float power = std::norm(spectra.echo()[bin]) + VagueDistortion * std::norm(spectra.distortion()[bin]);
        _ringing[bin] = std::max(power, Ringing * _ringing[bin]);
        mean += _ringing[bin] / (EchoSpectra::EndBin - EchoSpectra::FirstBin);
    }
    std::ranges::transform(_ringing, _echo.begin(), [mean](float power) { return power + Distortion * mean; });
}

NearEnd::Rest NearEnd::findRest(const EchoSpectra& spectra, const EchoFilter& filter, float loudness) {
    Rest found;
    float all = 1;
    for (size_t bin = EchoSpectra::FirstBin; bin < EchoSpectra::EndBin; ++bin) {
        const std::complex<float> heard = spectra.heard()[bin];
        const std::complex<float> echo = spectra.echo()[bin];
        const float error = EchoSpectra::WindowPower * filter.uncertainty()[bin];
        const float usual = std::min(_usualRest[bin] / _usualEcho[bin], MostLeft) * _echo[bin] +
                            EchoSpectra::WindowPower * filter.late()[bin];
        _left[bin] = std::min({std::norm(heard - echo), std::norm(heard - loudness * echo), std::norm(heard)});
        _rest[bin] = usual + LikelyError * error;
        all += _left[bin];
        if (_left[bin] > AboveRest * (usual + PossibleError * error + spectra.background()[bin])) {
            found.share += _left[bin];
            ++found.bins;
        }
    }
    found.share /= all;
    found.power = all;
    return found;
}

void NearEnd::learnRest() {
    for (size_t bin = EchoSpectra::FirstBin; bin < EchoSpectra::EndBin; ++bin) {
        const float rest = std::min(_left[bin], UnlikelyRest * _rest[bin] + FaintRest);
        _usualRest[bin] = std::lerp(rest, _usualRest[bin], UsualMemory);
        _usualEcho[bin] = std::lerp(_echo[bin], _usualEcho[bin], UsualMemory);
    }
}

} // namespace qivmme::audio
