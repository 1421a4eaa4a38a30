#pragma once

#include "rtc/src/client/qod/QodTypes.h"

namespace rtc::qod {

enum class LinkUse { Normal, Overusing, Underusing };

/// Tells from the packets' send and arrival times whether a queue is growing on the way. A Kalman filter splits the
/// change of each packet's transit time into what its size explains and the queueing delay.
class DelayDetector {
public:
    /// Not for copies and packets that were overtaken, whose send time says nothing about the queue.
    void update(const QodHeaderInfo& header, Ms arrival);
    LinkUse state() const { return _state; }
    /// Near the link's known limit half as much delay counts as overuse.
    void setNearLimit(bool near) { _threshold = near ? 20 : 40; }

private:
    struct Sample {
        size_t size;
        Ms arrival;
        uint32_t sendTime;
    };

    void filter(double delayChange, double sizeChange, Ms elapsed);
    void updateNoise(double residual, Ms elapsed);
    void detect(double sendInterval);

    std::optional<Sample> _previous;
    int _deltaCount = 0;

    /// Milliseconds for each byte, and the queueing delay in milliseconds.
    double _slope = 1.0 / 64;
    double _offset = 0;
    double _previousOffset = 0;
    double _covariance[2][2] = {{1, 0}, {0, 0.1}};
    double _averageNoise = 0;
    double _fastAverageNoise = 0;
    double _noiseVariance = 5;

    double _threshold = 40;
    std::optional<double> _timeOverusing;
    int _overuseCount = 0;
    LinkUse _state = LinkUse::Normal;
};

} // namespace rtc::qod
