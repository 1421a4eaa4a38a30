#include "rtc/src/client/base/JsonValue.h"

#include "rtc/src/client/base/JsonReader.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/toolbox/Text.h"

#include <cmath>
#include <utility>

namespace vyx {
namespace {

template <class T>
const T& none() {
    return rtc::immortal<const T>();
}

constexpr std::string_view Special = "\b\t\n\f\r\"\\";
constexpr std::string_view Letters = "btnfr\"\\";

void appendEscaped(std::string& out, char c) {
    const size_t index = Special.find(c);
    if (index == Special.npos)
        out += c;
    else
        out.append({'\\', Letters[index]});
}

/// JSON allows no raw control character in a text, and has a letter for only five of them.
bool needsNumericEscape(char c) {
    return static_cast<unsigned char>(c) < ' ' && Special.find(c) == Special.npos;
}

/// Writes the comma that goes before every item but the first of its container.
void separate(std::string& out, bool& first) {
    if (!std::exchange(first, false))
        out += ',';
}

} // namespace

JsonValue::JsonValue(JsonValue&& other) noexcept : _payload(std::exchange(other._payload, {})) {}

JsonValue& JsonValue::operator=(JsonValue&& other) noexcept {
    _payload = std::exchange(other._payload, {});
    return *this;
}

JsonValue JsonValue::primitive(std::string_view written) {
    JsonValue value;
    value._payload = Primitive{std::string(written)};
    return value;
}

JsonValue JsonValue::text(std::string_view written) {
    JsonValue value;
    value._payload = std::string(written);
    return value;
}

JsonValue JsonValue::array() {
    JsonValue value;
    value._payload.emplace<Elements>();
    return value;
}

JsonValue JsonValue::object() {
    JsonValue value;
    value._payload.emplace<Members>();
    return value;
}

JsonValue JsonValue::parsed(std::string_view text) {
    return readJson(text);
}

bool JsonValue::parse(std::string_view text) {
    *this = readJson(text);
    return !isEmpty();
}

bool JsonValue::parseFormatted(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = rtc::formatTextV(format, arguments);
    va_end(arguments);
    return parse(text);
}

std::string JsonValue::write() const {
    std::string out;
    writeTo(out);
    return out;
}

void JsonValue::writeTo(std::string& out) const {
    bool first = true;
    switch (kind()) {
    case Kind::Empty:
        break;
    case Kind::Primitive:
        out += written();
        break;
    case Kind::Text:
        out.append("\"").append(written()).append("\"");
        break;
    case Kind::Array:
        out += '[';
        for (const JsonValue& value : elements()) {
            if (value.isEmpty())
                continue;
            separate(out, first);
            value.writeTo(out);
        }
        out += ']';
        break;
    case Kind::Object:
        out += '{';
        for (const auto& [key, value] : members()) {
            if (value.isEmpty())
                continue;
            separate(out, first);
            out.append("\"").append(key).append("\":");
            value.writeTo(out);
        }
        out += '}';
        break;
    }
}

const std::string& JsonValue::written() const {
    if (const auto* const primitive = std::get_if<Primitive>(&_payload))
        return primitive->written;
    const auto* const text = std::get_if<std::string>(&_payload);
    return text ? *text : none<std::string>();
}

int64_t JsonValue::toInteger() const {
    return leadingInteger(written());
}

double JsonValue::toReal() const {
    double value = 0;
    std::from_chars(written().data(), written().data() + written().size(), value);
    return std::isfinite(value) ? value : 0;
}

const JsonValue& JsonValue::operator[](std::string_view key) const {
    const auto found = members().find(key);
    return found == members().end() ? none<JsonValue>() : found->second;
}

const JsonValue::Members& JsonValue::members() const {
    return isObject() ? std::get<Members>(_payload) : none<Members>();
}

const JsonValue::Elements& JsonValue::elements() const {
    return isArray() ? std::get<Elements>(_payload) : none<Elements>();
}

JsonValue& JsonValue::member(std::string_view key) {
    if (!isObject())
        _payload.emplace<Members>();
    return std::get<Members>(_payload)[std::string(key)];
}

JsonValue& JsonValue::element(size_t index) {
    if (!isArray())
        _payload.emplace<Elements>();
    Elements& all = std::get<Elements>(_payload);
    if (index >= all.size())
        all.resize(index + 1);
    return all[index];
}

std::string JsonValue::escape(std::string_view text) {
    std::string out;
    for (const char c : text)
        appendEscaped(out, c);
    return out;
}

std::string JsonValue::escapeOnce(std::string_view text) {
    std::string out;
    while (!text.empty()) {
        const size_t sequence = escapeSequenceLength(text);
        if (sequence > 0)
            out += text.substr(0, sequence);
        else if (needsNumericEscape(text.front()))
            out += rtc::formatText("\\u%04x", unsigned(text.front()));
        else
            appendEscaped(out, text.front());
        text.remove_prefix(std::max<size_t>(sequence, 1));
    }
    return out;
}

int64_t leadingInteger(std::string_view text) {
    text = rtc::trimmed(text);
    if (text.starts_with('+'))
        text.remove_prefix(1);
    int64_t value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

} // namespace vyx
