#pragma once

#include "rtc/mme/MmeLog.h"

// How the operations of the voice component report a failure. Each log line begins with the operation's name, which is
// that of the calling function unless another is given.
namespace rtc::mvc {

/// Logs "<operation> <reason>" and gives ZOS_FAILED.
inline int refuse(const char* reason, const char* operation = __builtin_FUNCTION()) {
    return mvcLog.failure("%s %s", operation, reason);
}

/// Turns the result of an action into the operation's, and logs it when the action failed.
inline int checked(int code, const char* action, const char* operation = __builtin_FUNCTION()) {
    return code == 0 ? ZOS_OK : mvcLog.failure("%s %s Error %d.", operation, action, code);
}

/// The same as a condition.
inline bool failed(int code, const char* action, const char* operation = __builtin_FUNCTION()) {
    return checked(code, action, operation) != ZOS_OK;
}

inline void warnObsolete(const char* operation = __builtin_FUNCTION()) {
    mvcLog.warn("%s is obsolete", operation);
}

} // namespace rtc::mvc
