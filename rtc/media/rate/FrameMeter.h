#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>

namespace qivmme {

/// The frame rate and the bit rate of the latest frames. It is given the time and has no lock.
class FrameMeter {
public:
    void add(size_t bytes, int64_t nowMs);

    /// Over the last two seconds. It falls while no frame comes.
    float frameRate(int64_t nowMs) const;
    /// The bits of the last second.
    float bitRate(int64_t nowMs) const;

private:
    struct Frame {
        int64_t timeMs;
        size_t bytes;
    };

    /// The newest first.
    std::deque<Frame> _frames;
};

} // namespace qivmme
