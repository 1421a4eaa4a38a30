#pragma once

#include "Common/Stream.h"

#include <optional>

namespace Mpath {

inline constexpr int PathCount = 4;

/// Sequence numbers have 14 bits and wrap around.
inline constexpr unsigned SequenceMask = 0x3FFF;

/// How far `sequence` lies ahead of `other`; negative when it lies behind.
constexpr int sequenceLead(unsigned sequence, unsigned other) {
    constexpr int Half = (SequenceMask + 1) / 2;
    return int((sequence - other + Half) & SequenceMask) - Half;
}

enum class PacketType {
    Whole,      ///< the stream's index, then the data
    FirstHalf,  ///< the index and the first half of the data
    SecondHalf, ///< the rest, under the next sequence number
    Report,     ///< see PathReport.h
};

/// The word in front of every packet: type (2 bits), path (2), sequence (14) and send time in units of 4 ms (14).
struct MpathHeader {
    static constexpr int Size = 4;

    PacketType type = PacketType::Whole;
    int path = 0;
    unsigned sequence = 0;
    unsigned timeMs = 0; ///< the sender's tick; as received, modulo 65536

    void putBefore(Common::Stream& packet) const;
    /// Cuts it off the front; nothing when the packet is too short.
    static std::optional<MpathHeader> takeFrom(Common::Stream& packet);

    bool operator==(const MpathHeader&) const = default;
};

} // namespace Mpath
