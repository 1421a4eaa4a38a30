#include "rtc/media/audio/processing/EchoCanceller.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

constexpr int64_t Lead = 16 * SamplesPerMs;
/// An echo that has moved by more has jumped, as it does when a sound server drops or adds samples.
constexpr int64_t MayMove = SamplesPerMs;

constexpr int FramesBetweenSearches = 4;
constexpr int FramesBetweenChecks = 48;
constexpr int FramesBetweenDriftLooks = 24;
/// So that no two kinds of look fall into one tick.
constexpr int FollowPhase = 2;
constexpr int DriftLookPhase = 1;
/// For so long the delay estimator's looks still hold sound from before the echo jumped.
constexpr int64_t SettlingTime = 500 * SamplesPerMs;

/// An echo seldom comes sooner or later by more than this, unless a device has been opened anew.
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
constexpr float UnknownCouplingDb = 9;
/// A room may make an echo louder at some moments than it is on the whole.
constexpr float EchoMarginDb = 6;
/// In a room that rings for a second.
constexpr float FadesDbPerFrame = 0.6f;

/// As by a mute key. Such a microphone shows nothing, neither of the echo nor of the room. While no echo is due it may
/// also be a silent one.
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
}

void EchoCanceller::process(Frame& microphone) {
    _microphone.add(microphone);
    if (!isSwitchedOff(microphone)) {
        if (!_playedDb.empty() && _playedDb.back() > AudibleDb)
            _state.passFarSpeech();
        _gate.listen(microphone);
    }
    act(lookForEcho());
    if (EchoPath* path = _state.path()) {
        cancel(*path, microphone);
        return;
    }
    _reference.add({});
    if (_state.phase() == EchoState::Sought && !isLouderThanAnyEcho(microphone))
        scale(microphone, _initialGain);
}

void EchoCanceller::cancel(EchoPath& path, Frame& microphone) {
    const Frame heard = microphone;
    const EchoFilter::Block echo = predict(path, heard);
    EchoFilter::Block left;
    std::ranges::transform(heard, echo, left.begin(), std::minus<>());
    if (isSwitchedOff(heard) && hasFarEndSpoken()) {
        // The filter still holds half of the frame before.
        _residualFilter.process(microphone, {}, {}, false);
        _gate.process(microphone, ResidualEchoGate::Near::Silent);
        return;
    }
    const Event event = observe(path);
    learn(path, event, left);
    act(event);

    // What was predicted for an echo that is no more would itself be heard as one.
    const bool isGone = _state.phase() == EchoState::Gone;
    std::ranges::transform(left, microphone.begin(), toSample);
    if (isGone || decibelsOf(microphone) > decibelsOf(heard))
        microphone = heard;
    _residualFilter.process(microphone, _nearEnd.left(), isGone ? EchoSpectra::Powers{} : _nearEnd.rest(),
                            _nearEnd.verdict() == NearEnd::Verdict::Talks);
    _gate.process(microphone, nearEndIn(heard, event));
    if (_microphone.end() / FrameSamples % FramesBetweenDriftLooks == DriftLookPhase)
        estimateDrift(path);
}

EchoFilter::Block EchoCanceller::predict(EchoPath& path, const Frame& heard) {
    const double drift = _driftEstimator.drift();
    const Frame reference = _speaker.interpolate(double(_microphone.end() - FrameSamples) + path.place.lag, 1 + drift);
    path.place.lag += drift * FrameSamples;
    _reference.add(reference);
    const EchoFilter::Block echo = path.filter.predict(_curve.bend(reference));
    _curve.add(reference, heard, path.filter);
    path.echo.add(echo);
    path.distortion.add(_curve.distortion());
    _spectra.look(heard, path.echo, path.distortion);
    return echo;
}

EchoCanceller::Event EchoCanceller::observe(EchoPath& path) {
    path.phases.look(_spectra);
    path.loudness.look(_spectra);
    path.absence.look(_spectra);
    _nearEnd.look(_spectra, path.filter, path.phases);

    // The filter can't correct this by itself, since it takes the rest of such an echo for a near end.
    if (isLongKnown(path) && _nearEnd.verdict() == NearEnd::Verdict::Talks && path.filter.missedEcho().isCertain())
        return {Event::OtherPath, double(path.place.echoLag())};
    if (path.loudness.change())
        return {Event::OtherLoudness};
    if (path.phases.hold())
        return {Event::AsPredicted};
    // When a device has just been opened anew, the echo may only begin later.
    if (path.phases.fail())
        return {path.absence.isCertain() && path.couplingDb ? Event::Absent : Event::Elsewhere};
    return {};
}

void EchoCanceller::learn(EchoPath& path, const Event& event, const EchoFilter::Block& left) {
    // A path that is known is kept while the echo isn't where it should be: it may only have moved.
    if (event.kind == Event::AsPredicted || _state.phase() == EchoState::Learning)
        path.filter.learn(left);
    else if (event.kind == Event::Elsewhere || _state.phase() > EchoState::Known)
        path.filter.lookForMissedEcho(left);
    if (event.kind == Event::AsPredicted)
        _curve.learn();
}

void EchoCanceller::act(const Event& event) {
    EchoPath* path = _state.path();
    switch (event.kind) {
    case Event::Nothing:
        break;
    case Event::AsPredicted:
        _state.showRight();
        path->rightUntil = _microphone.end();
        break;
    case Event::OtherLoudness:
        path->filter.scale(*path->loudness.change());
        path->filter.expectChange(LikelyChange);
        path->loudness.restart();
        break;
    case Event::OtherPath:
        learnAt(std::llround(event.lag));
        break;
    case Event::Moved:
        _state.showFound();
        moveTo(*path, event.lag);
        break;
    case Event::Elsewhere:
        _state.showWrong();
        break;
    case Event::Absent:
        _state.showAbsent();
        break;
    }
}

ResidualEchoGate::Near EchoCanceller::nearEndIn(const Frame& heard, const Event& event) const {
    using enum ResidualEchoGate::Near;
    const EchoPath& path = *_state.path();
    if (event.kind == Event::OtherPath)
        return InDoubt;
    // What goes with the played sound may be an echo by other reflections, before that is certain.
    const bool mayBeEcho = isLongKnown(path) && path.filter.missedEcho().isLikely();
    const bool isNoticed = _nearEnd.verdict() == NearEnd::Verdict::Talks && !mayBeEcho;
    if (isNoticed || _state.isMissed() || isLouderThanAnyEcho(heard))
        return Talks;
    const bool isLouderEcho = isLongKnown(path) && _nearEnd.verdict() == NearEnd::Verdict::LouderEcho;
    return path.phases.fail() || isLouderEcho ? InDoubt : Silent;
}

bool EchoCanceller::isLongKnown(const EchoPath& path) const {
    return _state.knowsPath() && _microphone.end() - path.learntSince > LearningTime;
}

bool EchoCanceller::hasFarEndSpoken() const {
    return std::ranges::any_of(_playedDb, [](float db) { return db > AudibleDb; });
}

bool EchoCanceller::isLouderThanAnyEcho(const Frame& heard) const {
    // Where the delay is known, what has just been played can't be heard yet, and what is long past only rings on.
    const EchoPath* path = _state.path();
    const std::optional<float> couplingDb = path ? path->couplingDb : std::nullopt;
    const int64_t delay = couplingDb ? delayOf(path->place.echoLag()) : 0;
    const int64_t unheard = std::max<int64_t>((delay - MostMove) / FrameSamples, 0);
    const int64_t past = couplingDb ? (delay + MostMove) / FrameSamples : std::ssize(_playedDb);
    float loudest = 0;
    for (int64_t age = unheard; age < std::ssize(_playedDb); ++age) {
        const float fadedDb = FadesDbPerFrame * float(std::max<int64_t>(age - past, 0));
        loudest = std::max(loudest, _playedDb[_playedDb.size() - 1 - size_t(age)] - fadedDb);
    }
    return loudest < AudibleDb || decibelsOf(heard) > loudest + couplingDb.value_or(UnknownCouplingDb) + EchoMarginDb;
}

EchoCanceller::Event EchoCanceller::lookForEcho() {
    const int64_t frame = _microphone.end() / FrameSamples;
    EchoPath* path = _state.path();
    // A jump is mostly a small one, which is found sooner by itself than among all delays.
    const bool isLost = _state.knowsPath() && !_state.isMissed() && path->phases.fail();
    if (isLost && frame % FramesBetweenSearches == FollowPhase)
        if (const std::optional<double> lag = findKnown(*path, path->place.lag))
            return {Event::Moved, *lag};

    const bool isRight = path && path->phases.hold();
    if (frame % (isRight ? FramesBetweenChecks : FramesBetweenSearches) == 0)
        if (const std::optional<DelayEstimator::Finding> found = _delayEstimator.look(_speaker, _microphone)) {
            if (found->certain)
                _measured = Delay{int(delayOf(found->lag) / SamplesPerMs), _delayEstimator.spread() / SamplesPerMs};
            if (const Event event = judge(*found); event.kind != Event::Nothing)
                return event;
        }
    if (_state.phase() == EchoState::Sought && _assumedDelayMs > 0)
        return {Event::OtherPath, double(_speaker.end() - _microphone.end() - _assumedDelayMs * SamplesPerMs)};
    return {};
}

EchoCanceller::Event EchoCanceller::judge(const DelayEstimator::Finding& found) {
    const Event otherPath{found.certain ? Event::OtherPath : Event::Nothing, double(found.lag)};
    EchoPath* path = _state.path();
    if (!path)
        return otherPath;
    // Of two speakers the path may know the second. What the first makes comes before the reference, and stays.
    if (path->phases.hold())
        return found.lag > std::llround(path->place.lag) ? otherPath : Event{};
    if (_state.knowsPath()) {
        // A path that was learnt from an echo below the room's noise predicts none that could be heard. So it is never
        // shown wrong when the echo becomes loud.
        if (found.certain && _state.isOverdue() && !path->phases.areExpected() && path->filter.missedEcho().isLikely())
            return otherPath;
        // Before a known echo is due, as at the far end's first word after a pause, all that is heard may be the near
        // end.
        if (!_state.isMissed() && !path->phases.fail())
            return {};
        if (const std::optional<double> lag = findKnown(*path, double(found.lag + path->place.lead)))
            return {Event::Moved, *lag};
    }
    // It may come when it should, but by other reflections, as after the phone has been moved.
    if (std::abs(path->place.echoLag() - found.lag) <= MayMove)
        return _state.knowsPath() && path->filter.missedEcho().isLasting() ? otherPath : Event{};
    // Looks from before then may be at an echo that the path explains, as at a second speaker's.
    const int64_t since = std::max(path->place.since, path->rightUntil);
    return _microphone.end() - since > SettlingTime ? otherPath : Event{};
}

/// Looks in the newest sound for the echo that the known path would make with this lag, or one that differs by up to
/// 100 ms, and gives the lag at which it is there.
std::optional<double> EchoCanceller::findKnown(EchoPath& path, double lag) {
    constexpr int HeardFrames = 6;
    constexpr int ReachFrames = 10;
    constexpr size_t HeardLength = size_t{HeardFrames} * FrameSamples;
    constexpr int Reach = ReachFrames * FrameSamples;
    EchoFilter filter = path.filter;
    const std::optional<double> place =
        _finder.find(_microphone.range(_microphone.end() - int64_t{HeardLength}, HeardLength),
                     predictPast(filter, lag + Reach, HeardFrames + 2 * ReachFrames));
    if (!place)
        return {};
    const double newLag = lag + *place - Reach;
    // A near talker may sound like it once, but not twice at the same place.
    const double lastFoundLag = std::exchange(path.foundLag, newLag).value_or(newLag + 2 * MayMove);
    if (_state.phase() == EchoState::Gone && std::abs(newLag - lastFoundLag) > MayMove)
        return {};
    // What hasn't been played yet can't be read.
    if (delayOf(std::llround(newLag)) < 0)
        return {};
    return newLag;
}

void EchoCanceller::moveTo(EchoPath& path, double lag) {
    const double move = std::abs(lag - path.place.lag);
    // The filter learns so small a move by itself.
    if (move < 1)
        return;
    if (move > MayMove) {
        path.place.since = _microphone.end();
        _driftEstimator.restart();
    }
    path.place.lag = lag;
    predictPast(path.filter, lag, 0);
    path.filter.expectChange(LikelyChange);
    path.phases.restart();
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

void EchoCanceller::learnAt(int64_t echoLag) {
    // What hasn't been played yet can't be read.
    const int64_t lead = std::clamp<int64_t>(delayOf(echoLag) / 2, 0, Lead);
    _state.learnAt({double(echoLag + lead), lead, _microphone.end()}, mostCoupling(echoLag));
    _driftEstimator.restart();
}

float EchoCanceller::mostCoupling(int64_t echoLag) const {
    constexpr int64_t Length = 500 * SamplesPerMs;
    const int64_t begin = _microphone.end() - Length;
    return (_microphone.energy(begin, Length) + 1) / (_speaker.energy(begin + echoLag, Length) + 1);
}

void EchoCanceller::estimateDrift(EchoPath& path) {
    constexpr auto Length = static_cast<int64_t>(DriftEstimator::BlockLength);
    const EchoPath::Place& place = path.place;
    const int64_t begin = _microphone.end() - Length;
    if (!_measured || begin - place.lead < place.since)
        return;
    const double drift = _driftEstimator.drift();
    _driftEstimator.look(_reference.range(begin - place.lead, Length), _microphone.range(begin, Length),
                         begin + Length / 2, place.lag - drift * Length / 2);
    if (std::abs(_driftEstimator.drift() - drift) > NoticeableDrift)
        path.filter.expectChange(ChangeByDrift);
}

} // namespace qivmme::audio
