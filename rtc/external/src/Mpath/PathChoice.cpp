#include "rtc/external/src/Mpath/PathChoice.h"

#include "Common/Random.h"

#include <algorithm>
#include <cmath>

namespace Mpath {
namespace {

constexpr long long HoldMs = 20000;
constexpr long long HoldMsSparedPerPoint = 400;

constexpr int StartPercent = 25;
constexpr unsigned MaxStepPercent = 25;
constexpr unsigned MsPerPercent = 100;

int bestOf(const PathChoice::Candidates& candidates) {
    int best = NoPath;
    double bestScore = 0;
    for (int path = 0; path < PathCount; ++path) {
        if (!candidates[path].muted && candidates[path].score > bestScore) {
            best = path;
            bestScore = candidates[path].score;
        }
    }
    return best;
}

} // namespace

double scoreOfDelay(double delayMs) {
    return std::clamp(149.58 - 19.58 * std::log(delayMs > 0 ? delayMs : 0.0001), 0.0, 100.0);
}

bool PathChoice::evaluate(const Candidates& candidates, bool smooth, unsigned now) {
    const int best = bestOf(candidates);
    if (best == NoPath) {
        clear();
        return false;
    }
    if (!maySwitchTo(best, candidates, now)) {
        growShare(now);
        return false;
    }
    _switchTicks = now;
    if (best == _first) {
        growShare(now);
        return true;
    }
    if (smooth)
        return switchSmoothlyTo(best, now);
    _first = best;
    _second = NoPath;
    _percent = 100;
    return true;
}

bool PathChoice::maySwitchTo(int best, const Candidates& candidates, unsigned now) const {
    if (best == _first || _first == NoPath || candidates[_first].muted)
        return true;
    const auto lead = static_cast<long long>(candidates[best].score - candidates[_first].score);
    return int(now - _switchTicks) > HoldMs - HoldMsSparedPerPoint * lead;
}

bool PathChoice::switchSmoothlyTo(int best, unsigned now) {
    const int previous = std::exchange(_first, best);
    if (best == _second) {
        _second = previous;
        _percent = 100 - _percent;
        growShare(now);
        return true;
    }
    _stepTicks = now;
    if (_second == NoPath) {
        _second = previous;
        _percent = previous == NoPath ? 100 : StartPercent;
        return false;
    }
    // Of the two paths in use, the one with the larger share keeps it.
    if (_percent >= 50) {
        _second = previous;
        _percent = 100 - _percent;
    }
    _percent = std::max(_percent, StartPercent);
    return true;
}

void PathChoice::growShare(unsigned now) {
    if (_second == NoPath)
        return;
    _percent += int(std::min((now - std::exchange(_stepTicks, now)) / MsPerPercent, MaxStepPercent));
    if (_percent >= 100) {
        _second = NoPath;
        _percent = 100;
    }
}

int PathChoice::draw() const {
    return _second == NoPath || int(Common::getRand(99)) < _percent ? _first : _second;
}

} // namespace Mpath
