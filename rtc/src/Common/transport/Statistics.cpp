#include "rtc/src/Common/transport/Statistics.h"

namespace Common {

void Statistics::set(const String& key, const String& text) {
    std::lock_guard lock(_mutex);
    if (text.empty())
        _values.erase(key);
    else
        _values[key] = text;
}

void Statistics::set(const String& key, long long number) {
    set(key, String(number));
}

long long Statistics::add(const String& key, long long delta) {
    std::lock_guard lock(_mutex);
    String& value = _values[key];
    const long long sum = value.toLong(0) + delta;
    value = String(sum);
    return sum;
}

std::optional<String> Statistics::find(const String& key) const {
    std::lock_guard lock(_mutex);
    const auto entry = _values.find(key);
    return entry == _values.end() ? std::nullopt : std::optional(entry->second);
}

void Statistics::collect(const String& prefix, StrStrMap& out) const {
    std::lock_guard lock(_mutex);
    for (const auto& entry : _values) {
        if (entry.first.view().starts_with(prefix.view()))
            out.insert(entry);
    }
}

} // namespace Common
