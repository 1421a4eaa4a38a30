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

} // namespace Common
