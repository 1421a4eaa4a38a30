#include "rtc/media/audio/processing/EchoCanceller.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

constexpr int64_t Lead = 16 * SamplesPerMs;
/// An echo that has moved by more has jumped, as it does when a sound server drops or adds samples.
constexpr int64_t MayMove = SamplesPerMs;

constexpr int FramesBetweenSearches = 4;
/// For an echo that may stay away for the rest of the talk.
constexpr int FramesBetweenLateSearches = 16;
constexpr int FramesBetweenChecks = 48;
constexpr int FramesBetweenDriftLooks = 24;
/// So that no two kinds of look fall into one tick.
constexpr int FollowPhase = 2;
constexpr int DriftLookPhase = 1;
/// For so long the delay estimator's looks still hold sound from before the echo jumped.
constexpr int64_t SettlingTime = 500 * SamplesPerMs;

/// An echo seldom comes sooner by more than this, unless a device has been opened anew.
constexpr int64_t MostMove = 100 * SamplesPerMs;

/// Until then an echo that isn't as predicted says nothing.
constexpr int64_t LearningTime = 5 * SampleRate;

/// Of the path, when it has been found at another place or loudness.
constexpr float LikelyChange = 0.1f;
/// The same when the drift has been measured: until then the path was learnt from an echo that slid.
constexpr float ChangeByDrift = 1;
constexpr double NoticeableDrift = 1e-5;

constexpr size_t LongestDelayFrames = 64;
constexpr float AudibleDb = 35;
/// A room may make an echo louder at some moments than it is on the whole.
constexpr float EchoMarginDb = 6;
/// A sound whose phases agree so well with the prediction is the echo, however loud it is.
constexpr float SurelyEcho = 0.7f;

/// As by a mute key. Such a microphone shows nothing, neither of the echo nor of the room.
bool isSwitchedOff(const Frame& microphone) {
    return peakOf(microphone) == 0;
}

} // namespace

void EchoCanceller::addPlayed(const Frame& frame) {
    _speaker.add(frame);
    _playedDb.push_back(decibelsOf(frame));
    if (_playedDb.size() > LongestDelayFrames)
        _playedDb.pop_front();
}

void EchoCanceller::expectMove() {
    _state.expectMove();
    _couplingDb = UnknownCouplingDb;
    _phases.restart();
}

void EchoCanceller::process(Frame& microphone) {
    _microphone.add(microphone);
    if (!isSwitchedOff(microphone)) {
        if (!_playedDb.empty() && _playedDb.back() > AudibleDb)
            _state.passFarSpeech();
        _gate.listen(microphone);
    }
    lookForEcho();
    if (_state.phase() == EchoState::Sought && _assumedDelayMs > 0)
        alignTo(_speaker.end() - _microphone.end() - _assumedDelayMs * SamplesPerMs);

    if (_state.isAligned()) {
        cancel(microphone);
        return;
    }
    _reference.add({});
    if (_state.phase() == EchoState::Sought && !isLouderThanAnyEcho(microphone))
        scale(microphone, _initialGain);
}

void EchoCanceller::cancel(Frame& microphone) {
    const double drift = _driftEstimator.drift();
    const Frame reference = _speaker.interpolate(double(_microphone.end() - FrameSamples) + _alignment.lag, 1 + drift);
    _alignment.lag += drift * FrameSamples;
    _reference.add(reference);

    const Frame heard = microphone;
    const EchoFilter::Block echo = _filter.predict(_curve.bend(reference));
    _curve.add(reference, heard, _filter);
    EchoFilter::Block left;
    std::ranges::transform(heard, echo, left.begin(), std::minus<>());
    _spectra.add(heard, echo, _curve.distortion());
    if (isSwitchedOff(heard)) {
        _residualFilter.process(microphone, {}, {}, false);
        return;
    }
    _phases.look(_spectra);
    _loudness.look(_spectra);
    _absence.look(_spectra);
    // Each spectrum holds the last two frames.
    const bool overloaded = peakOf(heard) == INT16_MAX;
    _nearEnd.look(_spectra, _filter, _phases, overloaded || _wasOverloaded);
    _wasOverloaded = overloaded;
    if (_phases.hold()) {
        _absence.restart();
        _state.showRight();
        _couplingDb = 10 * std::log10(_filter.coupling());
    } else if (_phases.fail()) {
        _state.showWrong();
        if (_absence.isCertain())
            _state.showAbsent();
    }
    // A path that is known is kept while the echo isn't where it should be: it may only have moved.
    if (_phases.hold() || !_state.knowsPath())
        _filter.learn(left);

    if (_phases.hold())
        _curve.learn();
    // The filter can't correct this by itself, since it takes the rest of such an echo for a near end.
    if (isPathLearnt() && _nearEnd.talks() && _filter.missesEcho())
        alignTo(knownEchoLag());

    if (const std::optional<float> change = _loudness.change(); change && _state.knowsPath()) {
        _filter.scale(*change);
        _filter.expectChange(LikelyChange);
        _loudness.restart();
    }

    // What was predicted for an echo that is no more would itself be heard as one.
    const bool isGone = _state.phase() == EchoState::Gone;
    std::ranges::transform(left, microphone.begin(), toSample);
    if (isGone || decibelsOf(microphone) > decibelsOf(heard))
        microphone = heard;
    _residualFilter.process(microphone, _nearEnd.left(), isGone ? EchoSpectra::Powers{} : _nearEnd.rest(),
                            _nearEnd.talks());
    _gate.process(microphone, nearEndIn(heard));
    if (_microphone.end() / FrameSamples % FramesBetweenDriftLooks == DriftLookPhase)
        estimateDrift();
}

ResidualEchoGate::Near EchoCanceller::nearEndIn(const Frame& heard) const {
    using enum ResidualEchoGate::Near;
    if (_nearEnd.talks())
        return Talks;
    if (_state.isMissed() || (isLouderThanAnyEcho(heard) && _phases.agreement() < SurelyEcho))
        return Loud;
    return _phases.fail() || (isPathLearnt() && _nearEnd.beganAsEcho()) ? InDoubt : Silent;
}

bool EchoCanceller::isPathLearnt() const {
    return _state.knowsPath() && _microphone.end() - _learntSince > LearningTime;
}

bool EchoCanceller::isLouderThanAnyEcho(const Frame& heard) const {
    // What has just been played can't be heard yet, unless the echo has come much nearer.
    const bool isPlaceKnown = _state.knowsPath() && _couplingDb != UnknownCouplingDb;
    const int64_t delay = isPlaceKnown ? delayOf(knownEchoLag()) : 0;
    const int64_t unheard = std::clamp<int64_t>((delay - MostMove) / FrameSamples, 0, std::ssize(_playedDb));
    const auto end = _playedDb.end() - unheard;
    const float loudest = end == _playedDb.begin() ? 0 : *std::max_element(_playedDb.begin(), end);
    return loudest < AudibleDb || decibelsOf(heard) > loudest + _couplingDb + EchoMarginDb;
}

void EchoCanceller::lookForEcho() {
    const int64_t frame = _microphone.end() / FrameSamples;
    // A jump is mostly a small one, which is found sooner by itself than among all delays.
    const int pace = _state.isMissed() ? FramesBetweenLateSearches : FramesBetweenSearches;
    if (_state.knowsPath() && _phases.fail() && frame % pace == FollowPhase)
        follow(_alignment.lag);
    const bool certain = _state.isAligned() && _phases.hold();
    if (frame % (certain ? FramesBetweenChecks : _state.knowsPath() ? pace : FramesBetweenSearches) != 0)
        return;
    const std::optional<int64_t> knownLag = _state.isAligned() ? std::optional(knownEchoLag()) : std::nullopt;
    const std::optional<DelayEstimator::Finding> found = _delayEstimator.look(_speaker, _microphone, knownLag);
    if (!found)
        return;
    if (found->certain)
        _measured = Delay{int(delayOf(found->lag) / SamplesPerMs), _delayEstimator.spread() / SamplesPerMs};
    // Before a known echo is due, as at the far end's first word after a pause, all that is heard may be the near end.
    const bool isDue = !_state.knowsPath() || _state.isMissed() || _phases.fail();
    if (certain || !isDue || (_state.knowsPath() && follow(double(found->lag + _alignment.lead))))
        return;
    const bool moved = !knownLag || std::abs(*knownLag - found->lag) > MayMove;
    if (found->certain && moved && _microphone.end() - _alignment.since > SettlingTime)
        alignTo(found->lag);
}

/// Looks in the newest sound for the echo that the known path would make with this lag, or one that differs by up to
/// 100 ms. If it is there, its lag is taken over.
bool EchoCanceller::follow(double lag) {
    constexpr int HeardFrames = 6;
    constexpr int ReachFrames = 10;
    constexpr size_t HeardLength = size_t{HeardFrames} * FrameSamples;
    constexpr int Reach = ReachFrames * FrameSamples;
    EchoFilter filter = _filter;
    const std::optional<double> place =
        _finder.find(_microphone.range(_microphone.end() - int64_t{HeardLength}, HeardLength),
                     predictPast(filter, lag + Reach, HeardFrames + 2 * ReachFrames));
    if (!place)
        return false;
    const double newLag = lag + *place - Reach;
    // A near talker may sound like it once, but not twice at the same place.
    const double lastFoundLag = std::exchange(_foundLag, newLag);
    if (_state.phase() == EchoState::Gone && std::abs(newLag - lastFoundLag) > MayMove)
        return false;
    _absence.doubt();
    _state.showFound();
    const double move = std::abs(newLag - _alignment.lag);
    // The filter learns so small a move by itself.
    if (move < 1)
        return true;
    // What hasn't been played yet can't be read.
    if (delayOf(std::llround(newLag)) < 0)
        return false;
    if (move > MayMove) {
        _alignment.since = _microphone.end();
        _driftEstimator.restart();
    }
    _alignment.lag = newLag;
    predictPast(_filter, newLag, 0);
    _filter.expectChange(LikelyChange);
    _phases.restart();
    return true;
}

std::vector<float> EchoCanceller::predictPast(EchoFilter& filter, double lag, int frames) const {
    std::vector<float> predicted;
    for (int frame = -EchoFilter::ReachFrames - frames; frame < 0; ++frame) {
        const auto position = double(_microphone.end() + frame * FrameSamples);
        const EchoFilter::Block echo = filter.predict(_curve.bend(_speaker.interpolate(position + lag, 1)));
        if (frame >= -frames)
            predicted.insert(predicted.end(), echo.begin(), echo.end());
    }
    return predicted;
}

void EchoCanceller::alignTo(int64_t echoLag) {
    // What hasn't been played yet can't be read.
    _alignment.lead = std::clamp<int64_t>(delayOf(echoLag) / 2, 0, Lead);
    _alignment.lag = double(echoLag + _alignment.lead);
    _alignment.since = _microphone.end();
    _learntSince = _microphone.end();
    _state.align();
    _couplingDb = UnknownCouplingDb;
    _filter.reset(mostCoupling(echoLag));
    _spectra.forgetEcho();
    _phases.restart();
    _driftEstimator.restart();
}

float EchoCanceller::mostCoupling(int64_t echoLag) const {
    constexpr int64_t Length = 500 * SamplesPerMs;
    const int64_t begin = _microphone.end() - Length;
    return (_microphone.energy(begin, Length) + 1) / (_speaker.energy(begin + echoLag, Length) + 1);
}

void EchoCanceller::estimateDrift() {
    constexpr auto Length = static_cast<int64_t>(DriftEstimator::BlockLength);
    const int64_t begin = _microphone.end() - Length;
    if (!_measured || begin - _alignment.lead < _alignment.since)
        return;
    const double drift = _driftEstimator.drift();
    _driftEstimator.look(_reference.range(begin - _alignment.lead, Length), _microphone.range(begin, Length),
                         begin + Length / 2, _alignment.lag - drift * Length / 2);
    if (std::abs(_driftEstimator.drift() - drift) > NoticeableDrift)
        _filter.expectChange(ChangeByDrift);
}

} // namespace qivmme::audio
