#pragma once

#include "Common/Handle.h"
#include "Common/String.h"
#include "rtc/src/toolbox/Guard.h"

#include <functional>
#include <map>
#include <tuple>

// The process-wide log of the framework and the layers on it. Everything here may be called from any thread.
namespace Common {

/// An entry is written when its level is not above the global one, which starts at LogOff.
enum LogLevel : int { LogOff = -1, LogError = 0, LogInfo = 1, LogWarning = 2, LogDebug = 3 };

struct LogMessage {
    int level = LogError;
    String module;
    String text;

    auto fields() { return std::tie(level, module, text); }
    bool operator==(const LogMessage&) const = default;
};

/// By a unique stamp in microseconds since 1970.
using LogMessageMap = std::map<long long, LogMessage>;

/// The way to the log server.
class LogUploader : public virtual Shared {
public:
    using Completion = std::function<void(bool delivered)>;

    /// Called with no lock held. `done` must be called exactly once, on any thread, unless this throws.
    virtual void send(const String& prefix, const LogMessageMap& batch, Completion done) = 0;
};

using LogCallback = std::function<void(int level, const char* module, const String& text)>;

/// Ask this before building a costly text.
bool isLogged(int level) noexcept;

/// Hands the entry to the callback, prints it when printing is on, and queues it for the log server.
void log(int level, const char* module, const String& text);
/// The text is cut at 8190 characters.
[[gnu::format(printf, 3, 4)]] void logFormat(int level, const char* module, const char* format, ...);

/// Runs a listener, a completion or a scheduler under `rtc::guarded`, and reports what it throws in this log.
template <class Call>
bool guarded(std::string_view where, Call&& call) {
    return rtc::guarded(where, call, [](const std::string& line) {
        if (isLogged(LogError))
            log(LogError, "Common", line);
        else
            rtc::logException(line);
    });
}

/// Reports a broken assumption under the module "assert"; the caller carries on.
void assertPrint(const char* expression, const char* file = __builtin_FILE(), int line = __builtin_LINE());
/// For one that leaves memory unsafe: prints it to the standard output, past the log, and aborts.
[[noreturn]] void assertFatal(const char* expression, const char* file = __builtin_FILE(), int line = __builtin_LINE());

void setLogLevel(int level) noexcept;
/// The level for tracing the calls of one command. The first value given for a command stays.
void setLogLevel(const String& command, int level);
/// INT_MAX for a command without a level of its own.
int getLogLevel(const String& command);

/// Whether call tracing also dumps the call data.
void setLogVerbose(bool serverCall, bool agentCall) noexcept;
bool getLogVerboseServerCall() noexcept;
bool getLogVerboseAgentCall() noexcept;

/// It runs on the thread that logs, with no lock of the log held; an empty one removes it.
void setLogCallback(LogCallback callback);
/// Heads the printed entries, and names the source of an upload.
void setLogPrefix(const String& prefix);
/// Switching on also points standard output and standard error at `file`, if that can be opened for appending.
void setLogPrint(bool on, const String& file);
/// An empty handle switches uploading off.
void setLogAgent(Handle<LogUploader> uploader);

/// Starts an upload when one is due: one at a time, at most every three seconds. A batch that was not delivered goes
/// again before newer entries. Call it often, with no lock held.
void logSchd();

/// Switches the log off, and forgets the uploader, the prefix, the file, the commands' levels and all that is queued.
void resetLog();

} // namespace Common
