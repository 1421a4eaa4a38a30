#include "rtc/media/audio/processing/EchoState.h"

#include <algorithm>
#include <cmath>

namespace qivmme::audio {

void EchoState::learnAt(const EchoPath::Place& place, float mostCoupling) {
    _phase = Learning;
    _path.emplace(place, mostCoupling);
    _framesToWait = FramesToFindAgain;
    _framesSinceRight = 0;
}

void EchoState::showRight() {
    _phase = Known;
    _framesToWait = FramesToFindAgain;
    _framesSinceRight = 0;
    _path->couplingDb = 10 * std::log10(_path->filter.coupling());
    _path->absence.restart();
}

void EchoState::showWrong() {
    if (_phase == Known)
        _phase = Lost;
}

void EchoState::showAbsent() {
    if (knowsPath())
        _phase = Gone;
}

void EchoState::showFound() {
    if (_phase != Gone)
        return;
    _phase = Lost;
    _framesToWait = FramesToFindAgain;
}

void EchoState::passFarSpeech() {
    ++_framesSinceRight;
    _framesToWait = std::max(_framesToWait - 1, 0);
    if (_framesToWait > 0)
        return;
    _phase = knowsPath() ? Gone : Absent;
    if (_phase == Absent)
        _path.reset();
}

void EchoState::expectMove() {
    _framesToWait = std::max(_framesToWait, _path ? FramesToFindAgain : FramesToFind);
    if (isMissed())
        _phase = knowsPath() ? Lost : Sought;
    if (_path) {
        _path->couplingDb.reset();
        _path->phases.restart();
    }
}

} // namespace qivmme::audio
