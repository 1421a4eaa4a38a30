#pragma once

#include <string_view>

// The white space of object id and endpoint texts.
namespace Common {

constexpr bool isWhiteSpace(char c) {
    return c == ' ' || c == '\t' || c == '\n' || c == '\r';
}

constexpr void skipWhiteSpace(std::string_view& text) {
    while (!text.empty() && isWhiteSpace(text.front()))
        text.remove_prefix(1);
}

} // namespace Common
