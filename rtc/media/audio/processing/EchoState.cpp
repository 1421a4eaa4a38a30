#include "rtc/media/audio/processing/EchoState.h"

#include <algorithm>

namespace qivmme::audio {

void EchoState::passFarSpeech() {
    _framesToWait = std::max(_framesToWait - 1, 0);
    if (_framesToWait == 0)
        _phase = knowsPath() ? Gone : Absent;
}

void EchoState::align() {
    _phase = Aligned;
    _framesToWait = FramesToFindAgain;
}

void EchoState::showRight() {
    _phase = Known;
    _framesToWait = FramesToFindAgain;
}

void EchoState::showWrong() {
    if (_phase == Known)
        _phase = Lost;
}

void EchoState::showAbsent() {
    if (_phase == Lost)
        _phase = Gone;
}

void EchoState::showFound() {
    if (_phase != Gone)
        return;
    _phase = Lost;
    _framesToWait = FramesToFindAgain;
}

void EchoState::expectMove() {
    _framesToWait = std::max(_framesToWait, isAligned() ? FramesToFindAgain : FramesToFind);
    if (isMissed())
        _phase = knowsPath() ? Lost : Sought;
}

} // namespace qivmme::audio
