#include "Common/String.h"

#include "rtc/src/Common/base/Search.h"
#include "rtc/src/toolbox/Text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <clocale>
#include <cstdlib>
#include <limits>
#include <ostream>

namespace Common {
namespace {

// The app's toolkit sets the user's locale, whose decimal point may be a comma.
locale_t plainLocale() {
    static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
    return locale;
}

template <class Number, class Parse>
Number parseWhole(const BufferRef& bytes, Number fallback, Parse parse) {
    const std::string text(rtc::trimmed(bytes.view()));
    char* end = nullptr;
    const Number value = parse(text.c_str(), &end);
    return !text.empty() && end == text.c_str() + text.size() ? value : fallback;
}

String formatDouble(double value) {
    constexpr int Decimals = 6;
    std::array<char, std::numeric_limits<double>::max_exponent10 + Decimals + 4> digits;
    const char* end = std::to_chars(digits.begin(), digits.end(), value, std::chars_format::fixed, Decimals).ptr;
    std::string_view text(digits.data(), end - digits.data());
    while (text.ends_with('0'))
        text.remove_suffix(1);
    if (text.ends_with('.'))
        text.remove_suffix(1);
    return text;
}

} // namespace

String::String(double value) : String(formatDouble(value)) {}

void String::swap(String& other) noexcept {
    String mine = *this;
    *this = other;
    other = std::move(mine);
}

void String::append(const char* text, int len) {
    change([&](BufferRef& bytes) { bytes.append(toView(text, len)); });
}

String& String::operator+=(const char* text) {
    append(text);
    return *this;
}

String& String::operator+=(const String& other) {
    const BufferRef tail = other.buffer();
    change([&](BufferRef& bytes) { bytes.append(tail); });
    return *this;
}

void String::trim() noexcept {
    change([](BufferRef& bytes) {
        int blanks = 0;
        while (blanks < bytes.size() && rtc::isBlank(bytes.at(blanks)))
            ++blanks;
        bytes.cutHead(blanks);
        for (blanks = 0; blanks < bytes.size() && rtc::isBlank(bytes.at(bytes.size() - 1 - blanks));)
            ++blanks;
        bytes.cutTail(blanks);
    });
}

String String::substr(int pos, int len) const {
    return String(inspect([&](const BufferRef& bytes) { return bytes.slice(pos, len, 0); }));
}

std::string String::str() const {
    return inspect([](const BufferRef& bytes) {
        std::string text;
        text.reserve(bytes.size());
        for (const BufferRef& piece : bytes.pieces())
            text += piece.view();
        return text;
    });
}

long long String::toLong(long long fallback) const {
    return parseWhole(buffer(), fallback, [](const char* text, char** end) { return std::strtoll(text, end, 0); });
}

double String::toDouble(double fallback) const {
    return parseWhole(buffer(), fallback,
                      [](const char* text, char** end) { return strtod_l(text, end, plainLocale()); });
}

int String::find(const char* needle, int pos, int len) const noexcept {
    const std::string_view wanted = toView(needle, len);
    if (wanted.empty())
        return -1;
    return inspect([&](const BufferRef& bytes) { return findFirst(bytes, wanted, std::max(pos, 0)); });
}

int String::rfind(const char* needle, int pos, int len) const noexcept {
    const std::string_view wanted = toView(needle, len);
    if (wanted.empty())
        return -1;
    return inspect([&](const BufferRef& bytes) { return findLast(bytes, wanted, pos < 0 ? bytes.size() : pos); });
}

int String::findFirstOf(const char* set, int pos, int len) const noexcept {
    return inspect([&](const BufferRef& bytes) { return findAnyOf(bytes, toView(set, len), std::max(pos, 0)); });
}

bool String::matchAt(int pos, const char* text, int len) const noexcept {
    const std::string_view wanted = toView(text, len);
    return wanted.empty() || inspect([&](const BufferRef& bytes) { return standsAt(bytes, wanted, pos); });
}

bool String::startsWith(const String& prefix) const noexcept {
    const BufferRef wanted = prefix.buffer();
    return matchAt(0, wanted.data(), wanted.size());
}

std::ostream& operator<<(std::ostream& out, const String& text) {
    return out << text.buffer().view();
}

} // namespace Common
