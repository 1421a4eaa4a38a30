#pragma once

#include "Common/BufferRef.h"

// Searches that look across the pieces of a chain and join none. A needle is not empty; -1 is "not found".
namespace Common {

inline bool standsAt(const BufferRef& bytes, std::string_view needle, int pos) noexcept {
    return pos >= 0 && std::ssize(needle) <= bytes.size() - pos && bytes.compareAt(pos, needle) == 0;
}

/// `pos`, which is not negative, is the first place to try.
int findFirst(const BufferRef& bytes, std::string_view needle, int pos) noexcept;
int findLast(const BufferRef& bytes, std::string_view needle, int pos) noexcept;
int findAnyOf(const BufferRef& bytes, std::string_view set, int pos) noexcept;

} // namespace Common
