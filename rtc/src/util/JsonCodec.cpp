// Text to value and back, by json-c. Its objects live only inside these calls: they are not safe to share between
// threads, not even for printing.

#include "rtc/src/util/Json.h"

#include "rtc/src/toolbox/Text.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cmath>
#include <json-c/json.h>
#include <memory>

namespace rtc {
namespace {

using Owned = std::unique_ptr<json_object, decltype(&json_object_put)>;

// The shortest text that reads back as the same double, and as a double; json-c would print 0.1 with 17 digits.
json_object* newDouble(double value) {
    if (!std::isfinite(value))
        return nullptr;
    char digits[32];
    std::string text(digits, std::to_chars(digits, std::end(digits), value).ptr);
    if (text.find_first_of(".e") == std::string::npos)
        text += ".0";
    return json_object_new_double_s(value, text.c_str());
}

json_object* encode(const Json& json) {
    if (json.isBool())
        return json_object_new_boolean(json.asBool());
    if (json.isNumber())
        return json.isInt() ? json_object_new_int64(json.asInt()) : newDouble(json.asDouble());
    if (json.isString()) {
        const std::string text = json.asString();
        return json_object_new_string_len(text.data(), static_cast<int>(text.size()));
    }
    if (json.isNull())
        return nullptr;
    json_object* container = json.isArray() ? json_object_new_array() : json_object_new_object();
    for (const Json& item : json.items())
        json_object_array_add(container, encode(item));
    for (const auto& [name, value] : json.members())
        json_object_object_add(container, name.c_str(), encode(value));
    return container;
}

/// Where the string that begins here has its closing quote: one behind an even number of backslashes.
size_t endOfString(std::string_view text, size_t begin) {
    size_t end = begin;
    do
        end = text.find(text[begin], end + 1);
    while ((end - text.find_last_not_of('\\', end - 1)) % 2 == 0);
    return end;
}

bool endsLiteral(char character) {
    return character == ',' || character == ']' || character == '}' || character == '/' || isBlank(character);
}

/// A number or a word without quotes, as json-c has read it.
bool isStrictLiteral(std::string_view literal) {
    const char first = literal.front();
    const char last = literal.back();
    if (first > '9')
        return literal == "null" || literal == "true" || literal == "false";
    if (first == '0' && literal.find_first_not_of("0123456789") == std::string_view::npos)
        return literal.find_first_not_of('0') == std::string_view::npos;
    return last == '.' || (last >= '0' && last <= '9');
}

/// json-c also reads comments, values in single quotes, literals in capitals, a comma behind the last item, and numbers
/// such as 01 and 1e. Its own strict mode won't do: from version 0.18 on it refuses every text beyond ASCII as well. So
/// this looks for them in a text that json-c has read.
bool isStrict(std::string_view text) {
    char last = 0; // outside strings, and no blank
    for (size_t at = 0; at < text.size(); ++at) {
        const char character = text[at];
        if (isBlank(character))
            continue;
        if (last == '\'' && character != ':') // only a member's name may stand in single quotes
            return false;
        switch (character) {
        case '/':
            return false;
        case ']':
        case '}':
            if (last == ',')
                return false;
            break;
        case '[':
        case '{':
        case ':':
        case ',':
            break;
        case '"':
        case '\'':
            at = endOfString(text, at);
            break;
        default:
            const auto* const end = std::find_if(text.begin() + at, text.end(), endsLiteral);
            if (!isStrictLiteral({text.begin() + at, end}))
                return false;
            at = end - text.begin() - 1;
        }
        last = character;
    }
    return last != '\'';
}

} // namespace

struct JsonCodec {
    /// json-c reads 1e999 as infinity.
    bool allFinite = true;

    Json decode(json_object* value) {
        switch (json_object_get_type(value)) {
        case json_type_boolean:
            return json_object_get_boolean(value) != 0;
        case json_type_int:
            return decodeInt(value);
        case json_type_double:
            allFinite &= std::isfinite(json_object_get_double(value));
            return json_object_get_double(value);
        case json_type_string:
            return std::string(json_object_get_string(value), json_object_get_string_len(value));
        case json_type_array:
            return decodeArray(value);
        case json_type_object:
            return decodeObject(value);
        default:
            return {};
        }
    }

    static Json decodeInt(json_object* number) {
        const int64_t value = json_object_get_int64(number);
        return value < INT64_MAX ? Json(value) : Json(json_object_get_uint64(number));
    }

    Json decodeArray(json_object* array) {
        Json::Array items;
        const size_t size = json_object_array_length(array);
        items.reserve(size);
        for (size_t index = 0; index < size; ++index)
            items.push_back(decode(json_object_array_get_idx(array, index)));
        return Json::array(std::move(items));
    }

    // The names are unique already; set() would search them all for each new one.
    Json decodeObject(json_object* object) {
        Json::Object members;
        members.reserve(json_object_object_length(object));
        const auto end = json_object_iter_end(object);
        for (auto at = json_object_iter_begin(object); !json_object_iter_equal(&at, &end); json_object_iter_next(&at))
            members.emplace_back(json_object_iter_peek_name(&at), decode(json_object_iter_peek_value(&at)));
        Json json;
        json._value = std::move(members);
        return json;
    }
};

std::optional<Json> Json::parse(std::string_view text) {
    if (text.size() >= INT_MAX || text.find('\0') != std::string_view::npos)
        return std::nullopt;
    const std::unique_ptr<json_tokener, decltype(&json_tokener_free)> tokener(json_tokener_new_ex(MaxDepth),
                                                                              &json_tokener_free);
    // Only the terminating zero tells the tokener that a bare number has ended.
    const std::string terminated(text);
    const Owned root(json_tokener_parse_ex(tokener.get(), terminated.c_str(), static_cast<int>(text.size() + 1)),
                     &json_object_put);
    if (json_tokener_get_error(tokener.get()) != json_tokener_success ||
        json_tokener_get_parse_end(tokener.get()) < text.size() || !isStrict(text))
        return std::nullopt;
    JsonCodec codec;
    Json json = codec.decode(root.get());
    return codec.allFinite ? std::optional(std::move(json)) : std::nullopt;
}

std::string Json::print() const {
    const Owned root(encode(*this), &json_object_put);
    return json_object_to_json_string_ext(root.get(), JSON_C_TO_STRING_PLAIN | JSON_C_TO_STRING_NOSLASHESCAPE);
}

} // namespace rtc
