#pragma once

#include "rtc/mme/MmeLog.h"
#include "rtc/mme/common/ModuleCall.h"

// The lines that most operations write. They begin with the name of the calling function.
namespace rtc::mvd {

/// Logs why, and gives ZOS_FAILED.
inline int refuse(const char* why, const char* operation = __builtin_FUNCTION()) {
    return mvdLog.failure("%s %s", operation, why);
}

/// True, with an error line, for a result other than 0.
inline bool failed(int result, const char* step, const char* operation = __builtin_FUNCTION()) {
    if (result != 0)
        mvdLog.error("%s %s Error %d", operation, step, result);
    return result != 0;
}

/// The same as the operation's own result.
inline int checked(int result, const char* step, const char* operation = __builtin_FUNCTION()) {
    return Zos_Result(!failed(result, step, operation));
}

/// For a switch that a starting stream gives its channel, and can do without.
inline void noteSwitch(int result, bool on, const char* what) {
    if (result != 0)
        mvdLog.error("StrmApplySettings %s %s", enableOrDisable(on), what);
}

inline void warnObsolete(const char* operation = __builtin_FUNCTION()) {
    mvdLog.warn("%s is obsolete", operation);
}

} // namespace rtc::mvd
