#pragma once

#include "Common/Exception.h"
#include "Common/Log.h"

#include <optional>

namespace Common {

/// Runs someone else's code, and gives what it throws as a failure that a call can end with.
template <class Call>
std::optional<Exception> failureFrom(Call call) {
    try {
        call();
        return std::nullopt;
    } catch (const Exception& failure) {
        return failure;
    } catch (const std::exception& failure) {
        return Exception(String("server-error:") + failure.what());
    } catch (...) {
        return Exception("server-error:unknown");
    }
}

/// The same where there is nobody to fail: it is logged, and the framework's thread goes on.
template <class Call>
void shielded(const char* what, Call call) {
    if (const std::optional<Exception> failure = failureFrom(call))
        log(LogError, "Common", String(what) + " exception:" + failure->reason());
}

} // namespace Common
