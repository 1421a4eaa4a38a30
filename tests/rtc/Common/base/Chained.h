#pragma once

#include "Common/Stream.h"

#include <string>
#include <vector>

namespace Common {

/// The least that is chained rather than copied.
inline constexpr int Long = BufferRef::ChainLimit + 1;

/// The parts in a row; each long one stays a piece of its own.
inline Stream chained(const std::vector<std::string>& parts) {
    Stream whole;
    for (const std::string& part : parts)
        whole += Stream(String(part));
    return whole;
}

/// Where each piece begins.
inline std::vector<const void*> placesOf(const ByteSequence& bytes) {
    std::vector<const void*> places;
    for (const BufferRef& piece : bytes.contents().pieces())
        places.push_back(piece.data());
    return places;
}

/// Whether the bytes lie in several pieces that nobody has had joined. It changes a copy, which would keep the join.
inline bool isStillChained(const ByteSequence& bytes) {
    BufferRef copy = bytes.buffer();
    copy.cutTail(1);
    return copy.pieces().size() > 1;
}

} // namespace Common
