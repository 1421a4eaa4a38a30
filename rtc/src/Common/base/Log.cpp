#include "Common/Log.h"

#include "Common/Sync.h"
#include "Common/Time.h"
#include "Common/Util.h"
#include "rtc/src/Common/base/LogQueue.h"
#include "rtc/src/toolbox/Immortal.h"

#include <climits>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <memory>
#include <unistd.h>

namespace Common {
namespace {

constinit std::atomic<int> globalLevel = LogOff;
constinit std::atomic<bool> verboseServerCall = false;
constinit std::atomic<bool> verboseAgentCall = false;

struct LogState {
    RecMutex mutex; // guards all below; nothing foreign is called or destroyed under it
    std::shared_ptr<const LogCallback> callback;
    bool print = false;
    String prefix;
    String file;
    std::map<String, int> commandLevels;
    Handle<LogUploader> uploader;
    LogQueue queue;
};

template <class Use>
auto withState(Use use) {
    LogState& state = rtc::immortal<LogState>();
    const std::lock_guard guard(state.mutex);
    return use(state);
}

const char* levelTag(int level) {
    constexpr std::array Tags{"ERR", "IFO", "WRN", "DBG"};
    return level >= LogError && level <= LogDebug ? Tags[level] : "---";
}

void print(const String& prefix, long long ms, const LogMessage& message) {
    const String entry = "[" + prefix + "] [" + levelTag(message.level) + "] " +
                         formatTime("[%04d/%02d/%02d %02d:%02d:%02d:%03d] ", ms) + message.module + ":\n" +
                         message.text + "\n";
    std::fwrite(entry.view().data(), 1, entry.view().size(), stdout);
    std::fflush(stdout);
}

// Not freopen, which closes the stream even when the new file can't be opened (no terminal, say).
void redirectOutput(const String& file) {
    const int descriptor = ::open(file.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_NOCTTY, 0666);
    if (descriptor < 0)
        return;
    std::fflush(stdout);
    ::dup2(descriptor, STDOUT_FILENO);
    ::dup2(descriptor, STDERR_FILENO);
    if (descriptor > STDERR_FILENO)
        ::close(descriptor);
}

} // namespace

bool isLogged(int level) noexcept {
    return level <= globalLevel.load(std::memory_order_relaxed);
}

void log(int level, const char* module, const String& text) {
    if (!isLogged(level))
        return;
    if (const auto callback = withState([](LogState& state) { return state.callback; }))
        (*callback)(level, module, text);

    LogMessage message{level, module, text};
    withState([&](LogState& state) {
        const long long ms = getCurTimeMs();
        if (state.print)
            print(state.prefix, ms, message);
        state.queue.add(ms, std::move(message), static_cast<bool>(state.uploader));
    });
}

void logFormat(int level, const char* module, const char* format, ...) {
    if (!isLogged(level))
        return;
    std::va_list arguments;
    va_start(arguments, format);
    const String text = formatStringV(format, arguments);
    va_end(arguments);
    log(level, module, text);
}

void assertFatal(const char* expression, const char* file, int line) {
    std::printf("Assert fatal error:%s,%s,%d", expression, file, line);
    std::fflush(stdout);
    std::abort();
}

void assertPrint(const char* expression, const char* file, int line) {
    logFormat(LogError, "assert", "%s,%s,%d", expression, file, line);
}

void setLogLevel(int level) noexcept {
    globalLevel = level;
}

void setLogLevel(const String& command, int level) {
    withState([&](LogState& state) { state.commandLevels.emplace(command, level); });
}

int getLogLevel(const String& command) {
    return withState([&](LogState& state) {
        const auto found = state.commandLevels.find(command);
        return found == state.commandLevels.end() ? INT_MAX : found->second;
    });
}

void setLogVerbose(bool serverCall, bool agentCall) noexcept {
    verboseServerCall = serverCall;
    verboseAgentCall = agentCall;
}

bool getLogVerboseServerCall() noexcept {
    return verboseServerCall;
}

bool getLogVerboseAgentCall() noexcept {
    return verboseAgentCall;
}

void setLogCallback(LogCallback callback) {
    auto other = callback ? std::make_shared<const LogCallback>(std::move(callback)) : nullptr;
    withState([&](LogState& state) { state.callback.swap(other); });
}

void setLogPrefix(const String& prefix) {
    withState([&](LogState& state) { state.prefix = prefix; });
}

void setLogPrint(bool on, const String& file) {
    withState([&](LogState& state) {
        if (on && file != state.file)
            redirectOutput(file);
        state.print = on;
        state.file = on ? file : String();
    });
}

void setLogAgent(Handle<LogUploader> uploader) {
    withState([&](LogState& state) { std::swap(state.uploader, uploader); });
}

void logSchd() {
    Handle<LogUploader> uploader;
    String prefix;
    const std::optional<LogMessageMap> batch = withState([&](LogState& state) {
        uploader = state.uploader;
        prefix = state.prefix;
        return uploader ? state.queue.startUpload(getCurTicks()) : std::nullopt;
    });
    if (!batch)
        return;

    const auto finish = [](bool delivered) {
        withState([&](LogState& state) { state.queue.finishUpload(delivered); });
    };
    try {
        uploader->send(prefix, *batch, finish);
    } catch (const std::exception&) {
        finish(false);
    }
}

void resetLog() {
    setLogLevel(LogOff);
    setLogAgent(nullptr);
    withState([](LogState& state) {
        state.prefix.clear();
        state.file.clear();
        state.commandLevels.clear();
        state.queue.clear();
    });
}

} // namespace Common
