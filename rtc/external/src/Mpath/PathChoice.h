#pragma once

#include "rtc/external/src/Mpath/MpathHeader.h"

#include <array>

namespace Mpath {

inline constexpr int NoPath = -1;

/// From 100 for a delay of 12 ms or less down to 0 for one of about two seconds.
double scoreOfDelay(double delayMs);

/// Which path carries the traffic, and which one still shares it during a smooth switch. It has no lock.
class PathChoice {
public:
    struct Candidate {
        double score = 0;
        bool muted = false;
    };
    using Candidates = std::array<Candidate, PathCount>;

    /// Switches to the path with the best score. The smaller its lead, the longer it must have held it. True when the
    /// first path has been confirmed or replaced in a way that belongs in the record.
    bool evaluate(const Candidates& candidates, bool smooth, unsigned now);
    void clear() { _first = _second = NoPath; }

    /// The path for the next packet; NoPath while there is no first.
    int draw() const;

    int first() const { return _first; }
    int second() const { return _second; }
    /// The first path's share of the packets.
    int percent() const { return _percent; }

private:
    bool maySwitchTo(int best, const Candidates& candidates, unsigned now) const;
    bool switchSmoothlyTo(int best, unsigned now);
    void growShare(unsigned now);

    int _first = NoPath;
    int _second = NoPath;
    int _percent = 100;
    unsigned _switchTicks = 0; // when the first path last was the best
    unsigned _stepTicks = 0;
};

} // namespace Mpath
