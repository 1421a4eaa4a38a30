#include "rtc/src/util/Json.h"

#include "rtc/src/toolbox/Immortal.h"

namespace rtc {

Json Json::array(Array items) {
    Json json;
    json._value = std::move(items);
    return json;
}

Json Json::object(Object members) {
    Json json;
    json._value = Object();
    for (auto& [name, value] : members)
        json.set(name, std::move(value));
    return json;
}

bool Json::asBool(bool fallback) const {
    return isBool() ? std::get<bool>(_value) : fallback;
}

int64_t Json::asInt(int64_t fallback) const {
    if (const auto* real = std::get_if<double>(&_value))
        return *real >= -0x1p63 && *real < 0x1p63 ? static_cast<int64_t>(*real) : fallback;
    return isInt() ? std::get<int64_t>(_value) : fallback;
}

double Json::asDouble(double fallback) const {
    if (const auto* real = std::get_if<double>(&_value))
        return *real;
    return isInt() ? static_cast<double>(asInt()) : fallback;
}

std::string Json::asString(std::string_view fallback) const {
    return isString() ? std::get<std::string>(_value) : std::string(fallback);
}

const Json::Array& Json::items() const {
    return isArray() ? std::get<Array>(_value) : immortal<const Array>();
}

const Json::Object& Json::members() const {
    return isObject() ? std::get<Object>(_value) : immortal<const Object>();
}

const Json* Json::find(std::string_view name) const {
    for (const auto& [key, value] : members()) {
        if (key == name)
            return &value;
    }
    return nullptr;
}

const Json& Json::operator[](std::string_view name) const {
    const Json* member = find(name);
    return member ? *member : immortal<const Json>();
}

Json& Json::set(std::string_view name, Json value) {
    if (!isObject())
        _value = Object();
    if (const Json* member = find(name))
        const_cast<Json&>(*member) = std::move(value);
    else
        std::get<Object>(_value).emplace_back(name, std::move(value));
    return *this;
}

Json& Json::append(Json item) {
    if (!isArray())
        _value = Array();
    std::get<Array>(_value).push_back(std::move(item));
    return *this;
}

bool Json::operator==(const Json& other) const {
    return _value == other._value;
}

} // namespace rtc
