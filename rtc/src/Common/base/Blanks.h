#pragma once

#include <string_view>

namespace Common {

constexpr bool isBlank(char byte) noexcept {
    return static_cast<unsigned char>(byte) <= ' ';
}

/// Without the blanks at both ends.
constexpr std::string_view withoutBlanks(std::string_view text) noexcept {
    while (!text.empty() && isBlank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back()))
        text.remove_suffix(1);
    return text;
}

} // namespace Common
