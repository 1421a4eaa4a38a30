#pragma once

// One line of the stack's log under the tag "ARC", if Arc_CfgGetLogLevel has the level.
[[gnu::format(printf, 1, 2)]] void Arc_LogErrStr(const char* format, ...);
[[gnu::format(printf, 1, 2)]] void Arc_LogInfoStr(const char* format, ...);
[[gnu::format(printf, 1, 2)]] void Arc_LogDbgStr(const char* format, ...);
[[gnu::format(printf, 1, 2)]] void Arc_LogFuncStr(const char* format, ...);

/// The same for a line of the RPC client, under "ARCL". Level 0 is an error, 1 information, any other for debugging.
[[gnu::format(printf, 2, 3)]] void Arc_AcLogHook(int level, const char* format, ...);

namespace rtc::arc {

/// Logs the calling function's name at the FUNC level.
inline void trace(const char* function = __builtin_FUNCTION()) {
    Arc_LogFuncStr("%s", function);
}

/// A flat function as the log's texts call it: without its "Arc_".
inline const char* shortName(const char* function) {
    return function + sizeof "Arc_" - 1;
}

} // namespace rtc::arc
