#include "rtc/media/audio/processing/EchoCanceller.h"

#include <algorithm>
#include <speex/speex_echo.h>

namespace qivmme::audio {
namespace {

constexpr int TailSamples = 200 * SamplesPerMs;
constexpr int64_t Lead = 16 * SamplesPerMs;
/// An echo that has moved by more has jumped, as it does when a sound server drops or adds samples.
constexpr int64_t MayMove = SamplesPerMs;

constexpr int FramesBetweenSearches = 16;
constexpr int FramesBetweenChecks = 48;
constexpr int FramesBetweenDriftLooks = 24;
/// So that the two kinds of look never fall into one tick.
constexpr int DriftLookPhase = 4;

constexpr int AudiblePeak = 500;
/// Of audible far speech.
constexpr int FramesToSearch = 150;
constexpr int FramesToTrain = 250;
constexpr int64_t LongestDelay = 640 * SamplesPerMs;

} // namespace

EchoCanceller::EchoCanceller()
    : _filter(speex_echo_state_init(FrameSamples, TailSamples), speex_echo_state_destroy),
      _framesToSuppress(FramesToSearch) {
    int rate = SampleRate;
    speex_echo_ctl(_filter.get(), SPEEX_ECHO_SET_SAMPLING_RATE, &rate);
}

void EchoCanceller::addPlayed(const Frame& frame) {
    _speaker.add(frame);
    if (peakOf(frame) > AudiblePeak) {
        _framesToSuppress = std::max(_framesToSuppress - 1, 0);
        _lastAudibleAt = _speaker.end();
    }
}

void EchoCanceller::process(Frame& microphone) {
    const int64_t position = _microphone.end();
    _microphone.add(microphone);
    const int64_t frames = _microphone.end() / FrameSamples;
    if (frames % (_gate.filterWorks() ? FramesBetweenChecks : FramesBetweenSearches) == 0)
        estimateDelay();
    if (!_lag && _assumedDelayMs > 0)
        alignTo(_speaker.end() - _microphone.end() - _assumedDelayMs * SamplesPerMs);

    Frame reference{};
    if (_lag) {
        const double drift = _driftEstimator.drift();
        reference = _speaker.interpolate(double(position) + *_lag, 1 + drift);
        *_lag += drift * FrameSamples;
        const Frame heard = microphone;
        speex_echo_cancellation(_filter.get(), heard.data(), reference.data(), microphone.data());
        _gate.process(heard, microphone);
    }
    _reference.add(reference);
    if (_measured && frames % FramesBetweenDriftLooks == DriftLookPhase)
        estimateDrift();

    const bool mayEcho = _lastAudibleAt && _speaker.end() - *_lastAudibleAt < LongestDelay;
    if (mayEcho && _framesToSuppress > 0)
        scale(microphone, _initialGain);
}

void EchoCanceller::estimateDelay() {
    const std::optional<int64_t> knownLag = _lag ? std::optional<int64_t>(std::llround(*_lag) - _lead) : std::nullopt;
    const std::optional<int64_t> echoLag = _delayEstimator.look(_speaker, _microphone, knownLag);
    if (!echoLag)
        return;
    _measured = Delay{int(delayOf(*echoLag) / SamplesPerMs), _delayEstimator.spread() / SamplesPerMs};
    const bool moved = !knownLag || std::abs(*knownLag - *echoLag) > MayMove;
    if (moved && !_gate.filterWorks()) {
        alignTo(*echoLag);
        _framesToSuppress = FramesToTrain;
    }
}

void EchoCanceller::alignTo(int64_t echoLag) {
    // What hasn't been played yet can't be read.
    _lead = std::clamp<int64_t>(delayOf(echoLag) / 2, 0, Lead);
    _lag = double(echoLag + _lead);
    _alignedAt = _microphone.end();
    speex_echo_state_reset(_filter.get());
    _driftEstimator.restart();
    _gate = {};
}

void EchoCanceller::estimateDrift() {
    constexpr auto Length = static_cast<int64_t>(DriftEstimator::BlockLength);
    const int64_t begin = _microphone.end() - Length;
    if (begin - _lead < _alignedAt)
        return;
    _driftEstimator.look(_reference.range(begin - _lead, Length), _microphone.range(begin, Length), begin + Length / 2,
                         *_lag - _driftEstimator.drift() * Length / 2);
}

} // namespace qivmme::audio
