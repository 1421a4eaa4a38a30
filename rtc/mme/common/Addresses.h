// The checks of the addresses that a stream is given.
#pragma once

#include "rtc/src/zos/ModuleLog.h"

#include <string_view>

namespace rtc {

constexpr bool isPort(uint32_t port) {
    return port >= 1 && port <= UINT16_MAX;
}

/// Whether the text is four dotted groups of one to three digits, none above 255. Logs an error when it is not.
bool checkIp(const ModuleLog& log, std::string_view text, const char* operation = __builtin_FUNCTION());

} // namespace rtc
