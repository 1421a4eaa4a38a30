#pragma once

#include "Common/ByteSequence.h"

#include <compare>
#include <concepts>
#include <iosfwd>
#include <string>
#include <string_view>

namespace Common {

/// The framework's text: any bytes, shared between copies. Strings are ordered **by length first**, and that order
/// reaches the wire through every map and set. Positions are byte indexes, -1 is "not found", and a `len` of -1 beside
/// a `const char*` means "up to its NUL". See ByteSequence for size(), empty(), view() and threads.
class String : public ByteSequence {
public:
    constexpr String() noexcept = default;
    String(const char* text, int len = -1) : String(toView(text, len)) {}
    String(std::string_view text) : ByteSequence(BufferRef(text, 0)) {}
    String(const std::string& text) : String(std::string_view(text)) {}
    explicit String(BufferRef buffer) noexcept : ByteSequence(std::move(buffer)) {}
    String(const String& other, int pos, int len) : String(other.substr(pos, len)) {}
    String(const String&) noexcept = default;
    String(String&&) noexcept = default;

    /// In decimal.
    template <std::integral Number>
    requires(!std::same_as<Number, bool> && !std::same_as<Number, char>) explicit String(Number value)
        : String(std::to_string(value)) {}
    /// With six decimals, less the zeros at the end: "1.5", "2".
    explicit String(double value);

    String& operator=(String other) noexcept {
        change([&](BufferRef& bytes) { bytes = other.takeBuffer(); });
        return *this;
    }
    void assign(const char* text, int len = -1) { *this = String(text, len); }
    void clear() noexcept { *this = String(); }
    void swap(String& other) noexcept;

    void append(const char* text, int len = -1);
    String& operator+=(const char* text);
    String& operator+=(const String& other);
    friend String operator+(String left, const String& right) { return std::move(left += right); }
    friend String operator+(String left, const char* right) { return std::move(left += right); }

    /// Removes the bytes up to 0x20 from both ends.
    void trim() noexcept;

    /// A negative `pos` counts as 0, a negative `len` means "to the end", and the range is cut at the end.
    String substr(int pos, int len = -1) const;
    std::string str() const;

    /// The pointer stays good while this String lives, even when it is changed, up to the next c_str() or getData()
    /// after the change. view() is cheaper.
    const char* c_str() const {
        int len = 0;
        return lendText(len);
    }
    const char* c_str(int& len) const { return lendText(len); }
    /// The bytes from `pos` on, without a NUL; none when `pos` is outside. Good for as long as c_str().
    const char* getData(int& len, int pos = 0) const noexcept { return lendBytes(len, pos); }
    bool getChar(int index, unsigned char& out) const noexcept { return byteAt(index, out); }

    /// The whole text, blanks around it aside, as one number ("0x1A" is hexadecimal, "017" octal), else `fallback`.
    /// toInt keeps the low 32 bits.
    int toInt(int fallback) const { return static_cast<int>(toLong(fallback)); }
    long long toLong(long long fallback) const;
    double toDouble(double fallback) const;

    /// An empty needle is never found. A negative `pos` starts at the beginning, for rfind at the end.
    int find(char c, int pos = 0) const noexcept { return find(&c, pos, 1); }
    int find(const char* needle, int pos = 0, int len = -1) const noexcept;
    int rfind(char c, int pos = -1) const noexcept { return rfind(&c, pos, 1); }
    int rfind(const char* needle, int pos = -1, int len = -1) const noexcept;
    int findFirstOf(const char* set, int pos = 0, int len = -1) const noexcept;

    /// Whether `text` stands at `pos`; an empty one stands everywhere.
    bool matchAt(int pos, const char* text, int len = -1) const noexcept;
    bool startsWith(const String& prefix) const noexcept;

    friend bool operator==(const String& left, const String& right) noexcept { return left.compare(right) == 0; }
    friend bool operator==(const String& left, const char* right) noexcept {
        const std::string_view text = toView(right, -1);
        return left.inspect([&](const BufferRef& bytes) {
            return static_cast<std::size_t>(bytes.size()) == text.size() && bytes.compareAt(0, text) == 0;
        });
    }
    friend std::strong_ordering operator<=>(const String& left, const String& right) noexcept {
        return left.compare(right) <=> 0;
    }

private:
    static constexpr std::string_view toView(const char* text, int len) noexcept {
        if (!text)
            return {};
        return len < 0 ? std::string_view(text) : std::string_view(text, static_cast<std::size_t>(len));
    }
};

std::ostream& operator<<(std::ostream& out, const String& text);

} // namespace Common

template <>
struct std::hash<Common::String> {
    std::size_t operator()(const Common::String& text) const noexcept { return hash<string_view>()(text.view()); }
};
