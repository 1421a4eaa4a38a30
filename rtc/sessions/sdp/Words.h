#pragma once

#include "rtc/src/toolbox/Text.h"

namespace rtc::sdp {

/// The pieces between the separators, trimmed, and without the empty ones.
inline std::vector<std::string_view> words(std::string_view text, char separator = ' ') {
    std::vector<std::string_view> result;
    for (const std::string_view piece : split(text, separator)) {
        if (!trimmed(piece).empty())
            result.push_back(trimmed(piece));
    }
    return result;
}

/// What stands before the first separator, and what stands behind it; all of the text and nothing when there is none.
inline std::pair<std::string_view, std::string_view> cutAt(std::string_view text, char separator) {
    const size_t place = text.find(separator);
    return {text.substr(0, place), place == text.npos ? std::string_view() : text.substr(place + 1)};
}

/// Adds a piece to a list that is being written.
inline void append(std::string& list, std::string_view separator, std::string_view piece) {
    list.append(list.empty() ? "" : separator).append(piece);
}

} // namespace rtc::sdp
