#pragma once

#include "rtc/media/audio/processing/EchoPath.h"

namespace qivmme::audio {

/// What is known of the echo, and what each event makes of that. An echo that doesn't show is waited for only while the
/// far end has spoken for so long: then there is none, as with headphones.
class EchoState {
public:
    enum Phase {
        Sought,   ///< it has been found nowhere yet
        Absent,   ///< it should have been found by now
        Learning, ///< its place has been found, and its path is being learnt
        Known,    ///< it was where the learnt path puts it, when the far end was last heard
        Lost,     ///< it isn't where the path puts it; it may only have moved
        Gone,     ///< it is no longer heard, as with headphones; the path is kept for its return
    };

    Phase phase() const { return _phase; }
    /// There is none while the echo is sought or absent.
    EchoPath* path() { return _path ? &*_path : nullptr; }
    const EchoPath* path() const { return _path ? &*_path : nullptr; }
    /// Whether the path's own predictions have ever been right.
    bool knowsPath() const { return _phase >= Known; }
    /// Whether there should be an echo, but none has shown for a while.
    bool isMissed() const { return _phase == Absent || _phase == Gone; }
    /// Whether the far end has spoken for so long since the echo was last as predicted that the path should have been
    /// shown right again.
    bool isOverdue() const { return _framesSinceRight > FramesToFindAgain; }

    /// Begins to learn a path, and forgets the one before.
    void learnAt(const EchoPath::Place& place, float mostCoupling);
    /// The echo is as the path predicts it.
    void showRight();
    void showWrong();
    /// The microphone is quieter than the echo would be.
    void showAbsent();
    /// The echo that the path makes has been heard somewhere.
    void showFound();
    /// 10 ms of the far end's speech have been played, and the microphone was on.
    void passFarSpeech();
    /// A device has been opened anew: there may be an echo again, at another place and louder.
    void expectMove();

private:
    static constexpr int FramesToFind = 150;
    static constexpr int FramesToFindAgain = 250;

    Phase _phase = Sought;
    int _framesToWait = FramesToFind;
    /// Of the far end's speech.
    int _framesSinceRight = 0;
    std::optional<EchoPath> _path;
};

} // namespace qivmme::audio
