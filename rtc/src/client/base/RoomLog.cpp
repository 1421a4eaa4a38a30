#include "rtc/src/client/base/RoomLog.h"

#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/toolbox/Text.h"
#include "rtc/src/util/RotatingLog.h"

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <mutex>
#include <syslog.h>

namespace vyx {
namespace {

constexpr size_t MaxMessage = 2032;
constexpr int MinLogFiles = 10;
/// Of entries with a chat text, 100,000 would take 200 MB.
constexpr uint64_t MaxFileSize = 10 << 20;

struct LogState {
    std::mutex mutex;
    rtc::RotatingLog file{
        [](const std::string& full) { return nextLogFile(std::filesystem::path(full).parent_path()); }, MaxFileSize};
    /// Lets an entry that nobody wants return before it is formatted.
    std::atomic<bool> isOpen = false;
    std::atomic<unsigned> mask = 0;
    std::atomic<bool> copyToSystemLog = false;
};

LogState& state() {
    return rtc::immortal<LogState>();
}

int systemPriority(LogLevel level) {
    if (level & LogFatal)
        return LOG_EMERG;
    if (level & LogError)
        return LOG_ERR;
    if (level & LogWarning)
        return LOG_WARNING;
    return level & LogInfo ? LOG_INFO : LOG_DEBUG;
}

void writeLine(std::string_view message) {
    message = message.substr(0, std::min(MaxMessage, message.find_first_of("\r\n")));
    const int64_t now = rtc::wallMs();
    const time_t seconds = now / 1000;
    tm local{};
    if (!localtime_r(&seconds, &local))
        return;
    const std::string stamp =
        rtc::formatText("%02d:%02d:%02d.%03d ", local.tm_hour, local.tm_min, local.tm_sec, int(now % 1000));
    const std::lock_guard lock(state().mutex);
    state().file.write(stamp + std::string(message));
}

/// The position behind the JSON value that begins at `start`, or the end of the text.
size_t endOfValue(std::string_view text, size_t start) {
    int depth = 0;
    bool quoted = false;
    for (size_t i = start; i < text.size(); ++i) {
        const char c = text[i];
        if (quoted) {
            i += c == '\\';
            quoted = c != '"';
        } else if (c == '"') {
            quoted = true;
        } else if (c == '{' || c == '[') {
            ++depth;
        } else if (c == '}' || c == ']' || c == ',') {
            if (depth == 0)
                return i;
            depth -= c != ',';
        }
    }
    return text.size();
}

/// Where the value begins, if the text goes on with the key of a secret and its colon.
std::optional<size_t> secretValueAt(std::string_view text) {
    for (const std::string_view key : {"psswrd", "srtp", "VyxRoomPassword"}) {
        if (!text.starts_with(key))
            continue;
        const size_t colon = text.find_first_not_of("\" \t\r\n", key.size());
        if (colon != text.npos && text[colon] == ':')
            return colon + 1;
    }
    return std::nullopt;
}

} // namespace

void log(LogLevel level, const char* format, ...) {
    const bool toFile = state().isOpen && (state().mask & level);
    const bool toSystem = state().copyToSystemLog;
    if (!toFile && !toSystem)
        return;
    va_list arguments;
    va_start(arguments, format);
    const std::string message = rtc::formatTextV(format, arguments);
    va_end(arguments);
    if (toFile)
        writeLine(message);
    if (toSystem)
        syslog(systemPriority(level), "%s", message.c_str());
}

void logFailure(const char* source, const char* what, int line) {
    log(LogWarning, "%s:%d failed:%s", source, line, what);
}

void openLog(const std::string& path) {
    const std::lock_guard lock(state().mutex);
    state().isOpen = state().file.isOpen() || state().file.open(path);
}

void closeLog() {
    const std::lock_guard lock(state().mutex);
    state().isOpen = false;
    state().file.close();
}

void flushLog() {
    const std::lock_guard lock(state().mutex);
    state().file.flush();
}

void setLogMask(unsigned mask, bool copyToSystemLog) {
    state().mask = mask;
    state().copyToSystemLog = copyToSystemLog;
}

std::string nextLogFile(const std::string& folder) {
    const char* const wanted = std::getenv("VYX_NUM_MAX_LOG_FILE");
    const int count = std::max(MinLogFiles, rtc::parseNumber<int>(wanted ? wanted : "").value_or(0));
    const auto path = [&](int index) {
        return rtc::formatText("%s/vyx_%d.log", folder.empty() ? "." : folder.c_str(), index);
    };
    auto previous = std::filesystem::file_time_type::min();
    for (int index = 0; index < count; ++index) {
        std::error_code missing;
        const auto modified = std::filesystem::last_write_time(path(index), missing);
        if (missing || modified < previous)
            return path(index);
        previous = modified;
    }
    return path(0);
}

std::string withoutSecrets(std::string_view text) {
    std::string result;
    while (!text.empty()) {
        if (const std::optional<size_t> value = secretValueAt(text)) {
            result.append(text.substr(0, *value)).append("***");
            text.remove_prefix(endOfValue(text, *value));
        } else {
            result += text.front();
            text.remove_prefix(1);
        }
    }
    return result;
}

} // namespace vyx
