#pragma once

#include "rtc/media/audio/processing/DelayEstimator.h"
#include "rtc/media/audio/processing/DriftEstimator.h"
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
    /// What has been seen of the echo.
    struct Event {
        enum Kind {
            Nothing,       ///< too little of it is due to tell
            AsPredicted,   ///< the path is learnt further
            OtherLoudness, ///< it is as predicted, but louder or quieter: the path is scaled
            OtherPath,     ///< it comes from `lag` by a path that isn't known: that is learnt from the beginning
            Moved,         ///< the known path makes it, but from `lag`: the path is kept
            Elsewhere,     ///< it isn't where it was predicted: it is looked for at other places
            Absent,        ///< the microphone is quieter than it would be: nothing is removed until it has come back
        };
        Kind kind = Nothing;
        /// That of the echo for `OtherPath`, and of the filter's reference for `Moved`.
        double lag = 0;
    };

    // These only look.
    Event lookForEcho();
    Event judge(const DelayEstimator::Finding& found);
    std::optional<double> findKnown(EchoPath& path, double lag);
    Event observe(EchoPath& path);
    /// All that an event changes is changed here.
    void act(const Event& event);
    void learnAt(int64_t echoLag);
    void moveTo(EchoPath& path, double lag);
    /// The power of all that was heard of late, for each of what would be its source.
    float mostCoupling(int64_t echoLag) const;

    void cancel(EchoPath& path, Frame& microphone);
    EchoFilter::Block predict(EchoPath& path, const Frame& heard);
    void learn(EchoPath& path, const Event& event, const EchoFilter::Block& left);
    ResidualEchoGate::Near nearEndIn(const Frame& heard, const Event& event) const;
    /// So recently that its echo may be due.
    bool hasFarEndSpoken() const;
    bool isLouderThanAnyEcho(const Frame& heard) const;
    bool isLongKnown(const EchoPath& path) const;

    void estimateDrift(EchoPath& path);
    /// Advances the filter over the frames that end with the microphone's newest, `frames` of them with a prediction.
    std::vector<float> predictPast(EchoFilter& filter, double lag, int frames) const;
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
    std::optional<Delay> _measured;

    EchoState _state;
    SpeakerCurve _curve;
    EchoSpectra _spectra;
    NearEnd _nearEnd;
    ResidualEchoFilter _residualFilter;
    ResidualEchoGate _gate;

    int _assumedDelayMs = 0;
    float _initialGain = 1;
};

} // namespace qivmme::audio
