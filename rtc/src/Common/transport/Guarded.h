#pragma once

#include "Common/Log.h"
#include "rtc/src/Common/transport/ConnectionI.h"

#include <exception>

namespace Common {

/// Calls a listener or a receiver of a connection. What that throws is logged, and the connection goes on.
template <class Call>
void guarded(const char* caller, const ConnectionI& connection, Call call) {
    const auto report = [&](const char* reason) {
        log(LogError, "Common", String(caller) + " exception:" + reason + ":" + connection.toString());
    };
    try {
        call();
    } catch (const std::exception& failure) {
        report(failure.what());
    } catch (...) {
        report("unknown");
    }
}

} // namespace Common
