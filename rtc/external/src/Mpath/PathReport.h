#pragma once

#include "rtc/external/src/Mpath/MpathHeader.h"

#include <array>
#include <cstdint>

namespace Mpath {

/// What the receiver of a path tells its sender.
struct PathReport {
    bool valid = false;
    std::uint16_t clock = 0;        ///< the sender's tick now, as the path's quickest packet makes it seem
    std::int16_t relativeDelay = 0; ///< how many ms longer than that one the packets took on average
    std::int16_t loss = -1;         ///< in percent
    std::int16_t sendDelay = -1;    ///< what the reporter knows of the other direction

    bool operator==(const PathReport&) const = default;
};

/// The body of a report packet.
struct Report {
    static constexpr int Size = 36;

    std::array<PathReport, PathCount> paths;

    /// Between two clients, what one sends on path 1 reaches the other on path 2, and the other way round.
    void swapCrossingPaths() { std::swap(paths[1], paths[2]); }

    Common::Stream encode() const;
    /// Nothing when the body is too short; bytes behind it are ignored.
    static std::optional<Report> decode(const Common::Stream& body);
};

} // namespace Mpath
