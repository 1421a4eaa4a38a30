#pragma once

#include <string_view>

namespace Common {

/// Without the bytes up to 0x20 at both ends.
constexpr std::string_view withoutBlanks(std::string_view text) noexcept {
    while (!text.empty() && static_cast<unsigned char>(text.front()) <= ' ')
        text.remove_prefix(1);
    while (!text.empty() && static_cast<unsigned char>(text.back()) <= ' ')
        text.remove_suffix(1);
    return text;
}

} // namespace Common
