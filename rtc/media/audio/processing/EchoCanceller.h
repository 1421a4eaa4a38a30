#pragma once

#include "rtc/media/audio/processing/DelayEstimator.h"
#include "rtc/media/audio/processing/DriftEstimator.h"
#include "rtc/media/audio/processing/EchoAbsence.h"
#include "rtc/media/audio/processing/EchoLoudness.h"
#include "rtc/media/audio/processing/EchoState.h"
#include "rtc/media/audio/processing/NearEnd.h"
#include "rtc/media/audio/processing/ResidualEchoFilter.h"
#include "rtc/media/audio/processing/ResidualEchoGate.h"
#include "rtc/media/audio/processing/SoundFinder.h"
#include "rtc/media/audio/processing/SpeakerCurve.h"

namespace qivmme::audio {

/// Takes the speaker's sound out of the microphone's. The filter needs a reference that comes shortly before its echo
/// and keeps in step with it; this class finds that place in the speaker's sound, and follows it as the two devices'
/// clocks drift and when it jumps. While no echo has been found, as with headphones, the microphone is left alone.
class EchoCanceller {
public:
    struct Delay {
        int medianMs = 0;
        int spreadMs = 0;
    };

    /// Each stream must come without a gap, but they need not come in turns.
    void addPlayed(const Frame& frame);
    void process(Frame& microphone);

    /// The echo may come at another time from now on, and be louder.
    void expectMove();

    /// Taken to be the delay until that has been measured; 0 takes none.
    void assumeDelay(int ms) { _assumedDelayMs = ms; }
    /// The microphone's gain during the far end's first words, until an echo has been found.
    void setInitialGain(float gain) { _initialGain = gain; }

    /// None until it has been measured.
    std::optional<Delay> delay() const { return _measured; }

private:
    static constexpr float UnknownCouplingDb = 9;

    struct Alignment {
        /// The microphone's sample n is filtered with the speaker's sample n + lag, which is `lead` newer than the
        /// source of its echo.
        double lag = 0;
        int64_t lead = 0;
        /// The microphone's position when the echo was last found elsewhere.
        int64_t since = 0;
    };

    void cancel(Frame& microphone);
    void lookForEcho();
    bool follow(double lag);
    void alignTo(int64_t echoLag);
    /// The power of all that was heard of late, for each of what would be its source.
    float mostCoupling(int64_t echoLag) const;
    void estimateDrift();
    /// Advances the filter over the frames that end with the microphone's newest, `frames` of them with a prediction.
    std::vector<float> predictPast(EchoFilter& filter, double lag, int frames) const;
    ResidualEchoGate::Near nearEndIn(const Frame& heard) const;
    bool isLouderThanAnyEcho(const Frame& heard) const;
    bool isPathLearnt() const;
    int64_t knownEchoLag() const { return std::llround(_alignment.lag) - _alignment.lead; }
    int64_t delayOf(int64_t echoLag) const { return _speaker.end() - _microphone.end() - echoLag; }

    SoundHistory _speaker;
    SoundHistory _microphone;
    /// The speaker's sound as the filter got it, at the microphone's positions.
    SoundHistory _reference;
    /// As long as an echo may be late.
    std::deque<float> _playedDb;

    DelayEstimator _delayEstimator;
    SoundFinder _finder;
    DriftEstimator _driftEstimator;
    EchoFilter _filter;
    SpeakerCurve _curve;
    EchoSpectra _spectra;
    EchoPhases _phases;
    EchoLoudness _loudness;
    EchoAbsence _absence;
    NearEnd _nearEnd;
    ResidualEchoFilter _residualFilter;
    ResidualEchoGate _gate;
    bool _wasOverloaded = false;

    EchoState _state;
    /// Where the reference is read, while the state is aligned.
    Alignment _alignment;
    /// The microphone's position when the path began to be learnt.
    int64_t _learntSince = 0;
    /// Where the echo that the known path makes was last found.
    double _foundLag = 0;
    /// How much louder the echo may be than what was played.
    float _couplingDb = UnknownCouplingDb;
    std::optional<Delay> _measured;

    int _assumedDelayMs = 0;
    float _initialGain = 1;
};

} // namespace qivmme::audio
