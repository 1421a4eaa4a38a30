#include "rtc/src/Common/transport/Configuration.h"

#include <algorithm>

namespace Common {

Configuration::Configuration(StrVec prefixes, StrStrMap initial)
    : _prefixes(std::move(prefixes)), _program(std::move(initial)) {}

std::optional<String> Configuration::find(const String& key) const {
    if (auto value = findFromServer(key))
        return value;
    for (const String& prefix : _prefixes) {
        if (auto value = findExact(prefix + key))
            return value;
    }
    return std::nullopt;
}

String Configuration::text(const String& key) const {
    return find(key).value_or(String());
}

int Configuration::number(const String& key, int fallback, int lowest, int highest) const {
    const auto value = find(key);
    return std::clamp(value ? value->toInt(0) : fallback, lowest, highest);
}

std::optional<String> Configuration::findFromServer(const String& key) const {
    std::lock_guard lock(_mutex);
    const auto entry = _server.find(key);
    return entry == _server.end() ? std::nullopt : std::optional(entry->second);
}

std::optional<String> Configuration::findExact(const String& key) const {
    std::lock_guard lock(_mutex);
    for (const StrStrMap* source : {&_program, &_file}) {
        if (const auto entry = source->find(key); entry != source->end())
            return entry->second;
    }
    return std::nullopt;
}

void Configuration::set(const String& key, const String& value) {
    std::lock_guard lock(_mutex);
    if (value.empty())
        _program.erase(key);
    else
        _program[key] = value;
}

void Configuration::replaceFileValues(StrStrMap values) {
    std::lock_guard lock(_mutex);
    _file = std::move(values);
}

bool Configuration::replaceServerValues(const StrStrMap& values) {
    std::lock_guard lock(_mutex);
    if (_server == values)
        return false;
    _server = values;
    return true;
}

} // namespace Common
