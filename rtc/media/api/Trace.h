#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace qivmme {

/// The bits of a trace filter.
enum TraceLevel : uint32_t {
    TraceStateInfo = 0x1,
    TraceWarning = 0x2,
    TraceError = 0x4,
    TraceCritical = 0x8,
    TraceApiCall = 0x10,
    TraceModuleCall = 0x20,
    TraceMemory = 0x100,
    TraceTimer = 0x200,
    TraceStream = 0x400,
    TraceDebug = 0x800,
    TraceInfo = 0x1000,
    /// A filter of exactly this bit lets every level through.
    TracePerformance = 0x2000,
};

enum class TraceModule { Voice = 1, Video = 2, RtpRtcp = 4, VideoCoding = 16, AudioDevice = 18, VideoDevice = 21 };

class TraceCallback {
public:
    virtual ~TraceCallback() = default;
    /// One line without its line feed, on whichever thread traces, one call at a time. It must not call an engine.
    virtual void onTrace(TraceLevel level, std::string_view line) = 0;
};

/// The process's one trace, which both engines and the device layer share. Any thread may use it.
class Trace {
public:
    /// Until it is set, warnings and all that is worse pass.
    static void setFilter(uint32_t mask);
    /// Empties this file, which is the first or the second of "<name>0.log" and "<name>1.log", and writes the lines to
    /// the two in turn (RotatingLog). An empty path ends that. False when it can't be opened.
    static bool setFile(const std::string& path);
    /// Null takes the callback away, and waits for a call that is running.
    static void setCallback(TraceCallback* callback);

    static bool passes(TraceLevel level);
    /// `id` is the channel or device that the line is about, or -1.
    [[gnu::format(printf, 4, 5)]] static void add(TraceLevel level, TraceModule module, int id, const char* format,
                                                  ...);
};

} // namespace qivmme
