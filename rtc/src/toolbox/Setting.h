#pragma once

#include "rtc/src/toolbox/Text.h"

// The stack's settings: what a host or a person may choose and no peer tells us, such as addresses, built-in keys and
// devices. A key reads like "rtc.server" or "media.camera". Any thread may read and set them.
namespace rtc {

/// The value that setSetting has given the key; else that of the environment variable MIROVO_<KEY>, which is the key in
/// capitals with "_" for "."; else `fallback`.
std::string setting(std::string_view key, std::string_view fallback = {});

/// The same for a whole number; a value that is none counts as missing.
template <std::integral T>
T numberSetting(std::string_view key, T fallback) {
    return parseNumber<T>(setting(key)).value_or(fallback);
}

/// For a host that keeps settings of its own, and for tests. `std::nullopt` removes the value again.
void setSetting(std::string_view key, std::optional<std::string> value);

} // namespace rtc
