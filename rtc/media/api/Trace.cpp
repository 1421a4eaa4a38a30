#include "rtc/media/api/Trace.h"

#include "rtc/src/toolbox/Guard.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/toolbox/Text.h"
#include "rtc/src/util/RotatingLog.h"

#include <atomic>
#include <ctime>
#include <mutex>

namespace qivmme {
namespace {

std::atomic<uint32_t> filter = TraceWarning | TraceError | TraceCritical;

struct Outputs {
    /// Held around the callback too: that keeps lines whole, and lets setCallback wait for it.
    std::mutex mutex;
    rtc::RotatingLog file;
    TraceCallback* callback = nullptr;
};

const char* nameOf(TraceLevel level) {
    switch (level) {
    case TraceStateInfo:
        return "STATE";
    case TraceWarning:
        return "WARNING";
    case TraceError:
        return "ERROR";
    case TraceCritical:
        return "CRITICAL";
    case TraceApiCall:
    case TraceModuleCall:
        return "CALL";
    case TraceInfo:
        return "INFO";
    case TracePerformance:
        return "PERF";
    default:
        return "DEBUG";
    }
}

const char* nameOf(TraceModule module) {
    switch (module) {
    case TraceModule::Voice:
        return "voice";
    case TraceModule::Video:
        return "video";
    case TraceModule::RtpRtcp:
        return "rtp";
    case TraceModule::VideoCoding:
        return "coding";
    case TraceModule::AudioDevice:
        return "sound";
    case TraceModule::VideoDevice:
        return "camera";
    }
    return "";
}

std::string timeOfDay() {
    const int64_t ms = rtc::wallMs();
    const std::time_t seconds = ms / 1000;
    std::tm local{};
    localtime_r(&seconds, &local);
    return rtc::formatText("%02d:%02d:%02d.%03d", local.tm_hour, local.tm_min, local.tm_sec, int(ms % 1000));
}

} // namespace

void Trace::setFilter(uint32_t mask) {
    filter = mask == TracePerformance ? ~0u : mask;
}

bool Trace::setFile(const std::string& path) {
    Outputs& outputs = rtc::immortal<Outputs>();
    const std::lock_guard lock(outputs.mutex);
    outputs.file.close();
    return path.empty() || outputs.file.open(path);
}

void Trace::setCallback(TraceCallback* callback) {
    Outputs& outputs = rtc::immortal<Outputs>();
    const std::lock_guard lock(outputs.mutex);
    outputs.callback = callback;
}

bool Trace::passes(TraceLevel level) {
    return (filter & level) != 0;
}

void Trace::add(TraceLevel level, TraceModule module, int id, const char* format, ...) {
    if (!passes(level))
        return;
    va_list arguments;
    va_start(arguments, format);
    const std::string text = rtc::formatTextV(format, arguments);
    va_end(arguments);
    const std::string line =
        rtc::formatText("%s %-8s %s(%d): %s", timeOfDay().c_str(), nameOf(level), nameOf(module), id, text.c_str());

    Outputs& outputs = rtc::immortal<Outputs>();
    const std::lock_guard lock(outputs.mutex);
    if (outputs.file.write(line))
        outputs.file.flush();
    if (outputs.callback)
        rtc::guarded("trace callback", [&] { outputs.callback->onTrace(level, line); });
}

} // namespace qivmme
