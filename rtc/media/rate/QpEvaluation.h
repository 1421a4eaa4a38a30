#pragma once

#include "rtc/media/rate/BitrateModeControl.h"

#include <deque>

namespace qivmme {

/// Grades how hard an H.264 encoder struggles, from 0 to 8: a coarse quantiser together with a sent rate above the
/// target. The two highest states ask for the reduced modes. Rates are in kbit/s.
class QpEvaluation {
public:
    struct Sample {
        int qp = 0;
        uint32_t sentKbps = 0;
        uint32_t targetKbps = 0;
    };

    /// A quantiser up to this one gives a fine picture.
    static constexpr int FineQp = 28;

    explicit QpEvaluation(BitrateModeControl& modes) : _modes(modes) {}

    int state() const { return _state; }
    /// Begins the averages anew, at a codec's start rate.
    void restart(uint32_t targetKbps);
    void reset();

    void updateLayered(const Sample& sample);
    void updateSingle(const Sample& sample, uint32_t frameRate);

private:
    void relaxIfFine(int qp);
    void requestModeFor(int state);
    int scoredState(double overshoot);

    BitrateModeControl& _modes;
    int _state = 0;
    int _score = 0;
    /// A running average for one layer, and for several the sum over the window and the start rate.
    int64_t _averageTargetKbps = 0;
    int64_t _sentKbpsSum = 0;
    std::deque<Sample> _window;
};

} // namespace qivmme
