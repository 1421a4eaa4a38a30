#pragma once

#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

namespace rtc {

/// A JSON value that is copied and compared like any other. Reading never fails: what is missing is null, and a value
/// of another kind gives the fallback, so `json["room"]["id"].asInt(-1)` is safe on any input.
class Json {
public:
    using Array = std::vector<Json>;
    /// The members in the order in which they were added or read; their names are unique.
    using Object = std::vector<std::pair<std::string, Json>>;

    static constexpr int MaxDepth = 64;

    Json() = default;
    Json(bool value) : _value(value) {}
    /// An integer beyond the signed 64-bit range becomes a double.
    template <std::integral Integer>
    Json(Integer value) : _value(static_cast<int64_t>(value)) {
        if (value > 0 && asInt() < 0)
            _value = static_cast<double>(value);
    }
    Json(double value) : _value(value) {}
    Json(std::string value) : _value(std::move(value)) {}
    Json(std::string_view value) : _value(std::string(value)) {}
    Json(const char* value) : _value(std::string(value)) {}
    /// Any other pointer would pass for a bool.
    Json(const void*) = delete;

    static Json array(Array items = {});
    static Json object(Object members = {});

    /// None unless the whole text is one value, nested less than MaxDepth deep.
    static std::optional<Json> parse(std::string_view text);
    /// Without any blanks. A number that isn't finite is printed as null.
    std::string print() const;

    bool isNull() const { return std::holds_alternative<std::monostate>(_value); }
    bool isBool() const { return std::holds_alternative<bool>(_value); }
    bool isInt() const { return std::holds_alternative<int64_t>(_value); }
    bool isNumber() const { return isInt() || std::holds_alternative<double>(_value); }
    bool isString() const { return std::holds_alternative<std::string>(_value); }
    bool isArray() const { return std::holds_alternative<Array>(_value); }
    bool isObject() const { return std::holds_alternative<Object>(_value); }

    bool asBool(bool fallback = false) const;
    /// A fraction is cut off; a number out of range gives the fallback.
    int64_t asInt(int64_t fallback = 0) const;
    double asDouble(double fallback = 0) const;
    std::string asString(std::string_view fallback = {}) const;

    /// Empty for a value of another kind.
    const Array& items() const;
    const Object& members() const;

    /// Null when there is no such member.
    const Json* find(std::string_view name) const;
    const Json& operator[](std::string_view name) const;

    /// Replaces the member where it stands, or adds it last. A value that is no object becomes one first.
    Json& set(std::string_view name, Json value);
    /// A value that is no array becomes one first.
    Json& append(Json item);

    bool operator==(const Json& other) const;

private:
    friend struct JsonCodec;

    std::variant<std::monostate, bool, int64_t, double, std::string, Array, Object> _value;
};

} // namespace rtc
