#pragma once

#include "rtc/media/audio/processing/DelayEstimator.h"
#include "rtc/media/audio/processing/DriftEstimator.h"
#include "rtc/media/audio/processing/ResidualEchoGate.h"

#include <memory>

struct SpeexEchoState_;

namespace qivmme::audio {

/// Takes the speaker's sound out of the microphone's. The adaptive filter is SpeexDSP's, which works only on a
/// reference that comes shortly before its echo and keeps in step with it; this class finds that place in the speaker's
/// sound, and follows it as the two devices' clocks drift. While no echo has been found, as with headphones, the
/// microphone is left alone.
class EchoCanceller {
public:
    struct Delay {
        int medianMs = 0;
        int spreadMs = 0;
    };

    EchoCanceller();

    /// Each stream must come without a gap, but they need not come in turns.
    void addPlayed(const Frame& frame);
    void process(Frame& microphone);

    /// Taken to be the delay until that has been measured; 0 takes none.
    void assumeDelay(int ms) { _assumedDelayMs = ms; }
    /// The microphone's gain during the far end's first words, in which the echo is looked for and learnt.
    void setInitialGain(float gain) { _initialGain = gain; }

    /// None until it has been measured.
    std::optional<Delay> delay() const { return _measured; }
    /// The filter, for a suppressor of what it leaves; null while it doesn't run.
    SpeexEchoState_* filter() const { return _lag ? _filter.get() : nullptr; }

private:
    void estimateDelay();
    void estimateDrift();
    void alignTo(int64_t echoLag);
    int64_t delayOf(int64_t echoLag) const { return _speaker.end() - _microphone.end() - echoLag; }

    SoundHistory _speaker;
    SoundHistory _microphone;
    /// The speaker's sound as the filter got it, at the microphone's positions.
    SoundHistory _reference;

    DelayEstimator _delayEstimator;
    DriftEstimator _driftEstimator;
    ResidualEchoGate _gate;
    std::unique_ptr<SpeexEchoState_, void (*)(SpeexEchoState_*)> _filter;

    /// The microphone's sample n is filtered with the speaker's sample n + lag, which is `lead` newer than the source
    /// of its echo.
    std::optional<double> _lag;
    int64_t _lead = 0;
    int64_t _alignedAt = 0;
    std::optional<Delay> _measured;

    int _assumedDelayMs = 0;
    float _initialGain = 1;
    int _framesToSuppress;
    std::optional<int64_t> _lastAudibleAt;
};

} // namespace qivmme::audio
