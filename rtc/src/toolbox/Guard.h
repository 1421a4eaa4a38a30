#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace rtc {

/// Takes the line "<where> exception:<reason>", on the thread that caught the exception.
using ExceptionLog = void (*)(const std::string& line);

/// Reports the exception that is being handled; call it inside a catch block only. Without `log` the line goes to the
/// process's exception log.
void reportException(std::string_view where, ExceptionLog log = nullptr) noexcept;

/// Runs someone else's code (a listener, a completion, a task's work) on a thread that must go on whatever that code
/// does. An exception is logged and gives false; it also fails the test that is running.
template <class Call>
bool guarded(std::string_view where, Call&& call, ExceptionLog log = nullptr) {
    try {
        call();
        return true;
    } catch (...) {
        reportException(where, log);
        return false;
    }
}

/// The process's exception log is the standard error until the runtime puts the stack's log in its place.
void setExceptionLog(ExceptionLog log);
void logException(const std::string& line);

/// For tests: `watcher` gets every line as well, whichever log it went to. Gives the watcher that it replaces.
using ExceptionWatcher = std::function<void(const std::string& line)>;
ExceptionWatcher setExceptionWatcher(ExceptionWatcher watcher);

} // namespace rtc
