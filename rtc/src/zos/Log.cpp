#include "rtc/src/zos/Log.h"

#include "rtc/src/clock/Clock.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/zos/LogFile.h"

#include <atomic>
#include <cstdio>
#include <ctime>
#include <memory>
#include <mutex>

namespace {

constexpr const char* OwnTag = "ZOS";
constexpr size_t LongestFolder = 510;

class Hook {
public:
    void set(ZOS_LINE_HOOK hook) {
        auto next = hook ? std::make_shared<const ZOS_LINE_HOOK>(std::move(hook)) : nullptr;
        const std::lock_guard lock(_mutex);
        _hook.swap(next);
    }

    void operator()(const std::string& line) const {
        std::unique_lock lock(_mutex);
        const auto hook = _hook;
        lock.unlock();
        if (hook)
            (*hook)(line);
    }

private:
    mutable std::mutex _mutex;
    std::shared_ptr<const ZOS_LINE_HOOK> _hook;
};

struct Log {
    std::atomic<uint32_t> mask = ZOS_LOG_FATAL | ZOS_LOG_ERROR | ZOS_LOG_WARN | ZOS_LOG_INFO;
    Hook logHook;
    Hook printHook;
    rtc::LogFile file;
};

Log& theLog() {
    return rtc::immortal<Log>();
}

const char* levelName(uint32_t level) {
    switch (level) {
    case ZOS_LOG_FATAL:
        return "FATAL";
    case ZOS_LOG_ERROR:
        return "ERROR";
    case ZOS_LOG_WARN:
        return "WARN";
    case ZOS_LOG_INFO:
        return "INFO";
    case ZOS_LOG_DEBUG:
        return "DEBUG";
    case ZOS_LOG_FUNC:
        return "FUNC";
    default:
        return "UNKNOWN";
    }
}

std::string stamp() {
    const int64_t milliseconds = std::chrono::floor<std::chrono::milliseconds>(rtc::wallTime()).count();
    const time_t seconds = milliseconds / 1000;
    tm local{};
    localtime_r(&seconds, &local);
    char text[48];
    const size_t length = std::strftime(text, sizeof text, "%F %T", &local);
    std::snprintf(text + length, sizeof text - length, ".%03d", static_cast<int>(milliseconds % 1000));
    return text;
}

std::string formatted(const char* format, va_list arguments) {
    char* text = nullptr;
    if (vasprintf(&text, format, arguments) < 0)
        return format;
    return std::unique_ptr<char, decltype(&std::free)>(text, &std::free).get();
}

} // namespace

void Zos_LogPrintV(const char* tag, uint32_t level, const char* format, va_list arguments) {
    if (!(theLog().mask & level))
        return;
    std::string line = stamp() + ' ' + tag + ": " + levelName(level) + ": " + formatted(format, arguments);
    if (!line.ends_with('\n'))
        line += '\n';
    theLog().file.write(line);
    theLog().logHook(line);
}

void Zos_LogPrint(const char* tag, uint32_t level, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    Zos_LogPrintV(tag, level, format, arguments);
    va_end(arguments);
}

void Zos_LogError(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    Zos_LogPrintV(OwnTag, ZOS_LOG_ERROR, format, arguments);
    va_end(arguments);
}

void Zos_LogWarn(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    Zos_LogPrintV(OwnTag, ZOS_LOG_WARN, format, arguments);
    va_end(arguments);
}

void Zos_LogInfo(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    Zos_LogPrintV(OwnTag, ZOS_LOG_INFO, format, arguments);
    va_end(arguments);
}

void Zos_LogDebug(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    Zos_LogPrintV(OwnTag, ZOS_LOG_DEBUG, format, arguments);
    va_end(arguments);
}

void Zos_LogFlush() {
    theLog().file.flush();
}

void Zos_Print(const std::string& text) {
    theLog().printHook(text + '\n');
}

void Zos_CfgSetLogLevel(uint32_t mask) {
    theLog().mask = mask;
}

void Zos_CfgSetLogFunc(ZOS_LINE_HOOK hook) {
    theLog().logHook.set(std::move(hook));
}

void Zos_CfgSetPrintFunc(ZOS_LINE_HOOK hook) {
    theLog().printHook.set(std::move(hook));
}

void Zos_CfgSetLogFile(const std::string& name) {
    theLog().file.setName(name);
}

int Zos_CfgSetLogDir(const std::string& folder) {
    if (folder.size() > LongestFolder)
        return ZOS_FAILED;
    theLog().file.setFolder(folder);
    return ZOS_OK;
}

std::string Zos_CfgGetLogDir() {
    return theLog().file.folder();
}

void Zos_CfgSetLogFileSize(size_t bytes) {
    theLog().file.setRollSize(bytes);
}

void Zos_CfgSetLogBufSize(size_t bytes) {
    theLog().file.setBufferSize(bytes);
}
