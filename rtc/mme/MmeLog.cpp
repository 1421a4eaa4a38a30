#include "rtc/mme/MmeLog.h"

#include "rtc/mme/EngineTrace.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/util/RotatingLog.h"

#include <mutex>

namespace {

class TraceLog {
public:
    int open() {
        const std::lock_guard lock(_mutex);
        return _file.isOpen() || _file.open(rtc::nextTraceFile("mme")) ? ZOS_OK : fail();
    }

    int write(std::string_view text) {
        const std::lock_guard lock(_mutex);
        const bool wasOpen = _file.isOpen();
        if (!_file.write(text))
            return wasOpen ? fail() : ZOS_FAILED;
        if (_file.lines() % LinesPerFlush == 0)
            _file.flush();
        return ZOS_OK;
    }

private:
    static constexpr uint32_t LinesPerFlush = 10;

    int fail() const { return rtc::mmeLog.failure("MME failed to open log file %s.", _file.path().c_str()); }

    std::mutex _mutex;
    rtc::RotatingLog _file;
};

} // namespace

int Mme_LogFileOpen() {
    return rtc::immortal<TraceLog>().open();
}

int Mme_TraceWrite(std::string_view text) {
    return rtc::immortal<TraceLog>().write(text);
}
