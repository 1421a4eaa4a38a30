#pragma once

namespace qivmme::audio {

/// What is known of the echo, and what each event makes of that. An echo that doesn't show is waited for only while the
/// far end has spoken for so long: then there is none, as with headphones.
class EchoState {
public:
    enum Phase {
        Sought,  ///< it has been found nowhere yet
        Absent,  ///< it should have been found by now
        Aligned, ///< its delay has been found, and its path is being learnt
        Known,   ///< it was where the learnt path puts it, when the far end was last heard
        Lost,    ///< it isn't where the path puts it; it may only have moved
        Gone,    ///< it is no longer heard, as with headphones; the path is kept for its return
    };

    Phase phase() const { return _phase; }
    bool isAligned() const { return _phase >= Aligned; }
    bool knowsPath() const { return _phase >= Known; }
    /// Whether there should be an echo, but none has shown for a while.
    bool isMissed() const { return _phase == Absent || _phase == Gone; }

    /// 10 ms of the far end's speech have been played, and the microphone was on.
    void passFarSpeech();
    /// Another delay has been found, so the path has to be learnt anew.
    void align();
    void showRight();
    void showWrong();
    /// The microphone is quieter than the echo would be.
    void showAbsent();
    /// The echo that the path makes has been heard somewhere.
    void showFound();
    /// A device has been opened anew: there may be an echo again.
    void expectMove();

private:
    static constexpr int FramesToFind = 150;
    static constexpr int FramesToFindAgain = 250;

    Phase _phase = Sought;
    int _framesToWait = FramesToFind;
};

} // namespace qivmme::audio
