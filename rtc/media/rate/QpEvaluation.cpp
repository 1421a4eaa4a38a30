#include "rtc/media/rate/QpEvaluation.h"

#include <algorithm>

namespace qivmme {
namespace {

constexpr int ReducedState = 7;
constexpr int MinimalState = 8;
constexpr size_t WindowSamples = 5;
constexpr int MaxScore = 10;
constexpr int MinScore = -128;

int stepTowards(int goal, int state) {
    return state + (state < goal) - (state > goal);
}

double ratio(int64_t sent, int64_t target) {
    return static_cast<double>(sent) / static_cast<double>(target);
}

} // namespace

void QpEvaluation::restart(uint32_t targetKbps) {
    _averageTargetKbps = targetKbps;
    _sentKbpsSum = 0;
    _window.clear();
}

void QpEvaluation::reset() {
    restart(0);
    _state = 0;
}

void QpEvaluation::updateLayered(const Sample& sample) {
    if (_window.size() == WindowSamples) {
        _sentKbpsSum -= _window.front().sentKbps;
        _averageTargetKbps -= _window.front().targetKbps;
        _window.pop_front();
    }
    _window.push_back(sample);
    _sentKbpsSum += sample.sentKbps;
    _averageTargetKbps += sample.targetKbps;
    if (_averageTargetKbps == 0)
        return;

    const double overshoot = ratio(_sentKbpsSum, _averageTargetKbps);
    if (overshoot <= 1.05)
        relaxIfFine(sample.qp);
    else if (sample.qp >= 36 && overshoot >= 2)
        _state = MinimalState;
    else if (sample.qp >= 30 && overshoot > 1.3 && _state < (sample.qp >= 36 ? MinimalState : ReducedState))
        ++_state;
    else if (sample.qp < 30 || (sample.qp < 36 && overshoot < 1.15))
        _state = stepTowards(0, _state);
    requestModeFor(_state);
}

void QpEvaluation::updateSingle(const Sample& sample, uint32_t frameRate) {
    if (_averageTargetKbps == 0 || sample.sentKbps < _averageTargetKbps)
        return relaxIfFine(sample.qp);

    _averageTargetKbps = (_averageTargetKbps * frameRate + sample.targetKbps) / (frameRate + 1);
    if (_averageTargetKbps == 0)
        return;
    // The target has just fallen, and the encoder has had no time to follow.
    if (sample.targetKbps != 0 && _averageTargetKbps / sample.targetKbps >= 2)
        _score = 0;

    const double overshoot = ratio(sample.sentKbps, _averageTargetKbps);
    if (sample.qp >= 32) {
        requestModeFor(_state);
        _state = scoredState(overshoot);
    } else if (sample.qp >= 28) {
        _state = overshoot >= 2 ? ReducedState : stepTowards(sample.qp >= 30 ? 6 : 4, _state);
    } else {
        _state = stepTowards(0, _state);
    }
}

int QpEvaluation::scoredState(double overshoot) {
    const int points = overshoot >= 1.5 ? 4 : overshoot >= 1.25 ? 2 : overshoot >= 1.15 ? 1 : -2;
    _score = std::clamp(_score + points, MinScore, MaxScore);
    return _score == MaxScore ? MinimalState : ReducedState;
}

void QpEvaluation::relaxIfFine(int qp) {
    if (qp > FineQp)
        return;
    _state = 0;
    _modes.leaveReducedMode();
}

void QpEvaluation::requestModeFor(int state) {
    if (state >= ReducedState)
        _modes.request(state == MinimalState ? BitrateMode::Minimal : BitrateMode::Reduced);
}

} // namespace qivmme
