#pragma once

namespace bench {

/// Adds up the gaps of more than 200 ms between pictures, in which one sees the film stand.
class FrozenTime {
public:
    explicit FrozenTime(double fromMs) : _lastMs(fromMs) {}

    /// For each picture, and for the end of the time that is looked at.
    void endGap(double nowMs) {
        if (nowMs - _lastMs > FreezeMs)
            _sumMs += nowMs - _lastMs;
        _lastMs = nowMs;
    }
    double sumMs() const { return _sumMs; }

private:
    static constexpr double FreezeMs = 200;

    double _lastMs;
    double _sumMs = 0;
};

} // namespace bench
