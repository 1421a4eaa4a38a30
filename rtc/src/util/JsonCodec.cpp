// Text to value and back, by json-c. Its objects live only inside these calls: they are not safe to share between
// threads, not even for printing.

#include "rtc/src/util/Json.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cmath>
#include <json-c/json.h>
#include <limits>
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

/// Nothing unless the whole text is one value.
std::optional<Owned> read(const std::string& text, int flags) {
    const std::unique_ptr<json_tokener, decltype(&json_tokener_free)> tokener(json_tokener_new_ex(Json::MaxDepth),
                                                                              &json_tokener_free);
    json_tokener_set_flags(tokener.get(), flags);
    // Only the terminating zero tells the tokener that a bare number has ended.
    Owned root(json_tokener_parse_ex(tokener.get(), text.c_str(), static_cast<int>(text.size() + 1)), &json_object_put);
    const bool isRead = json_tokener_get_error(tokener.get()) == json_tokener_success &&
                        json_tokener_get_parse_end(tokener.get()) >= text.size();
    return isRead ? std::optional(std::move(root)) : std::nullopt;
}

/// From json-c 0.18 on, the strict mode also refuses control characters, all that is beyond ASCII, and integers of more
/// than 64 bits. So it then judges a copy without them.
std::optional<Owned> readStrictly(const std::string& text) {
    if (std::optional<Owned> root = read(text, JSON_TOKENER_STRICT))
        return root;
    std::string plain;
    int digits = 0;
    for (const char character : text) {
        digits = character >= '0' && character <= '9' ? digits + 1 : 0;
        if (digits < std::numeric_limits<int64_t>::digits10)
            plain += character & 0x80 ? 'x' : std::max(character, ' ');
    }
    return plain != text && read(plain, JSON_TOKENER_STRICT) ? read(text, 0) : std::nullopt;
}

} // namespace

struct JsonCodec {
    /// json-c lets NaN and Infinity pass.
    bool allFinite = true;

    Json decode(json_object* value) {
        switch (json_object_get_type(value)) {
        case json_type_boolean:
            return json_object_get_boolean(value) != 0;
        case json_type_int:
            return json_object_get_int64(value) < 0 ? Json(json_object_get_int64(value))
                                                    : Json(json_object_get_uint64(value));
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

    Json decodeArray(json_object* array) {
        Json json = Json::array();
        for (size_t index = 0; index < json_object_array_length(array); ++index)
            json.append(decode(json_object_array_get_idx(array, index)));
        return json;
    }

    // The names are unique already; set() would search them all for each new one.
    Json decodeObject(json_object* object) {
        Json::Object members;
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
    const std::optional<Owned> root = readStrictly(std::string(text));
    if (!root)
        return std::nullopt;
    JsonCodec codec;
    Json json = codec.decode(root->get());
    return codec.allFinite ? std::optional(std::move(json)) : std::nullopt;
}

std::string Json::print() const {
    const Owned root(encode(*this), &json_object_put);
    return json_object_to_json_string_ext(root.get(), JSON_C_TO_STRING_PLAIN | JSON_C_TO_STRING_NOSLASHESCAPE);
}

} // namespace rtc
