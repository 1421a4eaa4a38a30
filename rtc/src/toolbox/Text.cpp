#include "rtc/src/toolbox/Text.h"

#include <algorithm>
#include <cstdio>

namespace rtc {
namespace {

char lower(char letter) {
    return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter - 'A' + 'a') : letter;
}

char upper(char letter) {
    return letter >= 'a' && letter <= 'z' ? static_cast<char>(letter - 'a' + 'A') : letter;
}

} // namespace

std::vector<std::string_view> split(std::string_view text, char separator) {
    std::vector<std::string_view> pieces;
    for (size_t end; (end = text.find(separator)) != std::string_view::npos; text.remove_prefix(end + 1))
        pieces.push_back(text.substr(0, end));
    pieces.push_back(text);
    return pieces;
}

bool equalsIgnoringCase(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, {}, lower, lower);
}

std::string toLower(std::string_view text) {
    std::string result(text);
    std::ranges::transform(result, result.begin(), lower);
    return result;
}

std::string toUpper(std::string_view text) {
    std::string result(text);
    std::ranges::transform(result, result.begin(), upper);
    return result;
}

std::string toHex(ByteSpan bytes) {
    constexpr std::string_view Digits = "0123456789abcdef";
    std::string text;
    text.reserve(bytes.size() * 2);
    for (const uint8_t byte : bytes)
        text += {Digits[byte >> 4], Digits[byte & 15]};
    return text;
}

std::optional<Bytes> fromHex(std::string_view text) {
    Bytes bytes;
    for (; text.size() >= 2; text.remove_prefix(2)) {
        const auto byte = parseNumber<uint8_t>(text.substr(0, 2), 16);
        if (!byte)
            return std::nullopt;
        bytes.push_back(*byte);
    }
    return text.empty() ? std::optional(std::move(bytes)) : std::nullopt;
}

std::string formatText(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string text = formatTextV(format, arguments);
    va_end(arguments);
    return text;
}

std::string formatTextV(const char* format, va_list arguments) {
    va_list measured;
    va_copy(measured, arguments);
    std::string text(std::max(std::vsnprintf(nullptr, 0, format, measured), 0), '\0');
    va_end(measured);
    std::vsnprintf(text.data(), text.size() + 1, format, arguments);
    return text;
}

} // namespace rtc
