#include "rtc/src/toolbox/Guard.h"

#include "rtc/src/toolbox/Immortal.h"

#include <atomic>
#include <cstdio>
#include <mutex>
#include <utility>

namespace rtc {
namespace {

void toStandardError(const std::string& line) {
    std::fprintf(stderr, "%s\n", line.c_str());
}

std::atomic<ExceptionLog> processLog = toStandardError;

/// The watcher runs under the mutex, so that it can't be running once it has been replaced.
struct Watch {
    std::mutex mutex;
    ExceptionWatcher watcher;
};

std::string currentReason() {
    try {
        throw;
    } catch (const std::exception& failure) {
        return failure.what();
    } catch (...) {
        return "unknown";
    }
}

} // namespace

void reportException(std::string_view where, ExceptionLog log) noexcept {
    const std::string line = std::string(where) + " exception:" + currentReason();
    (log ? log : logException)(line);
    Watch& watch = immortal<Watch>();
    const std::lock_guard lock(watch.mutex);
    if (watch.watcher)
        watch.watcher(line);
}

void setExceptionLog(ExceptionLog log) {
    processLog = log;
}

void logException(const std::string& line) {
    processLog.load()(line);
}

ExceptionWatcher setExceptionWatcher(ExceptionWatcher watcher) {
    Watch& watch = immortal<Watch>();
    const std::lock_guard lock(watch.mutex);
    return std::exchange(watch.watcher, std::move(watcher));
}

} // namespace rtc
