#pragma once

#include <cstdint>
#include <utility>

namespace qivmme::rtp {

/// Notices that packets stay away, and that they come again.
class SilenceWatch {
public:
    /// The silence is counted from now. A limit of 0 switches the watch off.
    void start(int64_t limitMs, int64_t nowMs) {
        _limitMs = limitMs;
        _sinceMs = nowMs;
    }

    /// True for the packet that ends a silence which has been reported.
    bool onPacket(int64_t nowMs) {
        _sinceMs = nowMs;
        return std::exchange(_reported, false);
    }

    /// True once for each silence that reaches the limit.
    bool poll(int64_t nowMs) { return _limitMs > 0 && nowMs - _sinceMs >= _limitMs && !std::exchange(_reported, true); }

private:
    int64_t _limitMs = 0;
    int64_t _sinceMs = 0;
    bool _reported = false;
};

} // namespace qivmme::rtp
