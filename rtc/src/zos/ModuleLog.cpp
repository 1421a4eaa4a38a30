#include "rtc/src/zos/ModuleLog.h"

#include <cstring>

namespace rtc {

void ModuleLog::error(const char* format, ...) const {
    va_list arguments;
    va_start(arguments, format);
    printV(ZOS_LOG_ERROR, format, arguments);
    va_end(arguments);
}

void ModuleLog::warn(const char* format, ...) const {
    va_list arguments;
    va_start(arguments, format);
    printV(ZOS_LOG_WARN, format, arguments);
    va_end(arguments);
}

void ModuleLog::info(const char* format, ...) const {
    va_list arguments;
    va_start(arguments, format);
    printV(ZOS_LOG_INFO, format, arguments);
    va_end(arguments);
}

void ModuleLog::debug(const char* format, ...) const {
    va_list arguments;
    va_start(arguments, format);
    printV(ZOS_LOG_DEBUG, format, arguments);
    va_end(arguments);
}

void ModuleLog::print(uint32_t level, const char* format, ...) const {
    va_list arguments;
    va_start(arguments, format);
    printV(level, format, arguments);
    va_end(arguments);
}

int ModuleLog::failure(const char* format, ...) const {
    va_list arguments;
    va_start(arguments, format);
    printV(ZOS_LOG_ERROR, format, arguments);
    va_end(arguments);
    return ZOS_FAILED;
}

void ModuleLog::printV(uint32_t level, const char* format, va_list arguments) const {
    if (_mask & level)
        Zos_LogPrintV(_tag, level, format, arguments);
}

const char* shortName(const char* function) {
    const char* separator = std::strchr(function, '_');
    return separator ? separator + 1 : function;
}

} // namespace rtc
