#include "rtc/src/toolbox/Setting.h"

#include "rtc/src/toolbox/Immortal.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <mutex>

namespace rtc {
namespace {

struct Settings {
    std::mutex mutex;
    std::map<std::string, std::optional<std::string>, std::less<>> values;
};

} // namespace

std::string setting(std::string_view key, std::string_view fallback) {
    Settings& settings = immortal<Settings>();
    {
        const std::lock_guard lock(settings.mutex);
        if (const auto found = settings.values.find(key); found != settings.values.end() && found->second)
            return *found->second;
    }
    std::string variable = "MIROVO_" + toUpper(key);
    std::ranges::replace(variable, '.', '_');
    const char* value = std::getenv(variable.c_str());
    return std::string(value ? value : fallback);
}

void setSetting(std::string_view key, std::optional<std::string> value) {
    Settings& settings = immortal<Settings>();
    const std::lock_guard lock(settings.mutex);
    settings.values[std::string(key)] = std::move(value);
}

} // namespace rtc
