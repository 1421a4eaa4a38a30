#pragma once

#include "rtc/src/zos/Log.h"

#include <atomic>

namespace rtc {

/// A module's way into the stack's log: its tag, and a level mask of its own that a line must pass as well as the
/// log's. A module declares one, as in `inline constinit rtc::ModuleLog arcLog{"ARC"};`. Any thread may use it.
class ModuleLog {
public:
    constexpr explicit ModuleLog(const char* tag, uint32_t mask = 255) : _tag(tag), _mask(mask) {}

    /// The bits are those of ZOS_LOG_LEVEL.
    uint32_t mask() const { return _mask; }
    void setMask(uint32_t mask) { _mask = mask; }

    [[gnu::format(printf, 2, 3)]] void error(const char* format, ...) const;
    [[gnu::format(printf, 2, 3)]] void warn(const char* format, ...) const;
    [[gnu::format(printf, 2, 3)]] void info(const char* format, ...) const;
    [[gnu::format(printf, 2, 3)]] void debug(const char* format, ...) const;
    [[gnu::format(printf, 3, 4)]] void print(uint32_t level, const char* format, ...) const;
    [[gnu::format(printf, 3, 0)]] void printV(uint32_t level, const char* format, va_list arguments) const;

    /// Logs an error and gives ZOS_FAILED, so that a flat function can refuse in one line.
    [[gnu::format(printf, 2, 3)]] int failure(const char* format, ...) const;
    /// Logs the calling function's name at the FUNC level.
    void trace(const char* function = __builtin_FUNCTION()) const { print(ZOS_LOG_FUNC, "%s", function); }

private:
    const char* const _tag;
    std::atomic<uint32_t> _mask;
};

/// A flat function as the log's texts call it: "AcOpen" for "Arc_AcOpen".
const char* shortName(const char* function);

} // namespace rtc
