#include "rtc/src/base64/Base64.h"

#include <array>

namespace rtc {
namespace {

constexpr unsigned char Invalid = 0xFF;

struct Alphabet {
    constexpr explicit Alphabet(std::string_view all) : digits(all) {
        values.fill(Invalid);
        for (std::size_t i = 0; i < digits.size(); ++i)
            values[static_cast<unsigned char>(digits[i])] = static_cast<unsigned char>(i);
    }

    std::string_view digits;
    std::array<unsigned char, 256> values{};
};

const Alphabet& tablesOf(Base64Alphabet alphabet) {
    static constexpr Alphabet standard("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/");
    static constexpr Alphabet urlSafe("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_");
    return alphabet == Base64Alphabet::UrlSafe ? urlSafe : standard;
}

} // namespace

std::string encodeBase64(std::string_view bytes, Base64Alphabet alphabet) {
    const std::string_view digits = tablesOf(alphabet).digits;
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (std::size_t start = 0; start < bytes.size(); start += 3) {
        const std::string_view group = bytes.substr(start, 3);
        unsigned bits = 0;
        for (std::size_t i = 0; i < 3; ++i)
            bits = bits << 8 | (i < group.size() ? static_cast<unsigned char>(group[i]) : 0);
        for (std::size_t i = 0; i < 4; ++i)
            text += i <= group.size() ? digits[bits >> (18 - 6 * i) & 0x3F] : '=';
    }
    return text;
}

std::optional<std::string> decodeBase64(std::string_view text, Base64Alphabet alphabet) {
    if (text.size() % 4 != 0)
        return std::nullopt;
    for (int pad = 0; pad < 2 && text.ends_with('='); ++pad)
        text.remove_suffix(1);

    const auto& values = tablesOf(alphabet).values;
    std::string bytes;
    bytes.reserve(text.size() * 3 / 4);
    unsigned bits = 0;
    int bitCount = 0;
    for (const unsigned char digit : text) {
        if (values[digit] == Invalid)
            return std::nullopt;
        bits = bits << 6 | values[digit];
        bitCount += 6;
        if (bitCount >= 8) {
            bitCount -= 8;
            bytes += static_cast<char>(bits >> bitCount);
        }
    }
    return bytes;
}

} // namespace rtc
