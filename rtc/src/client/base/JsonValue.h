#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace vyx {

/// The JSON of room signalling. It is lenient: keys need no quotes, and a list such as `Key:1,Other:"x",` is an object.
/// Numbers and texts stay exactly as they were written, escape sequences included, so whoever stores a text escapes it.
class JsonValue {
public:
    enum class Kind { Empty, Primitive, Text, Array, Object };
    using Elements = std::vector<JsonValue>;
    using Members = std::map<std::string, JsonValue, std::less<>>;

    /// A text that nests deeper is unreadable.
    static constexpr int MaxDepth = 32;

    JsonValue() = default;
    JsonValue(JsonValue&& other) noexcept;
    JsonValue& operator=(JsonValue&& other) noexcept;

    /// A number or any other bare word.
    static JsonValue primitive(std::string_view written);
    static JsonValue number(int64_t value) { return primitive(std::to_string(value)); }
    static JsonValue text(std::string_view written);
    static JsonValue array();
    static JsonValue object();
    /// The empty value when the text is unreadable.
    static JsonValue parsed(std::string_view text);

    /// False, and the value is empty, when the text is unreadable.
    bool parse(std::string_view text);
    [[gnu::format(printf, 2, 3)]] bool parseFormatted(const char* format, ...);
    /// Without blanks, with the members in the order of their keys, and without what is empty.
    std::string write() const;
    void reset() { _payload = {}; }

    Kind kind() const { return Kind(_payload.index()); }
    bool isEmpty() const { return kind() == Kind::Empty; }
    bool isPrimitive() const { return kind() == Kind::Primitive; }
    /// A text or a primitive.
    bool isScalar() const { return isPrimitive() || kind() == Kind::Text; }
    bool isArray() const { return kind() == Kind::Array; }
    bool isObject() const { return kind() == Kind::Object; }

    /// The characters of a scalar, without quotes; empty for the other kinds.
    const std::string& written() const;
    /// The number with which a scalar begins, or 0.
    int64_t toInteger() const;
    double toReal() const;

    /// Reading never changes a value: what is missing, or asked of another kind, is empty.
    const JsonValue& operator[](std::string_view key) const;
    const Members& members() const;
    const Elements& elements() const;

    /// For building: the value becomes an object or an array if it is none, and what is missing is added empty.
    JsonValue& member(std::string_view key);
    JsonValue& element(size_t index);
    void append(JsonValue value) { element(elements().size()) = std::move(value); }

    /// Escapes the quote, the backslash and the five control characters that have a letter.
    static std::string escape(std::string_view text);
    /// Makes valid JSON of a text that may be escaped already: its valid escape sequences stay as they are, and the
    /// other control characters are escaped too.
    static std::string escapeOnce(std::string_view text);

private:
    struct Primitive {
        std::string written;
    };

    void writeTo(std::string& out) const;

    /// In the order of Kind.
    std::variant<std::monostate, Primitive, std::string, Elements, Members> _payload;
};

/// The decimal number at the start of a text, behind any blanks; 0 when there is none, or it doesn't fit.
int64_t leadingInteger(std::string_view text);

} // namespace vyx
