#include "rtc/mme/MmeLog.h"

#include "rtc/mme/EngineTrace.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/util/Files.h"

#include <fstream>
#include <mutex>

namespace {

class TraceLog {
public:
    int open() {
        const std::lock_guard lock(_mutex);
        return _file.is_open() ? ZOS_OK : start(rtc::nextTraceFile("mme"));
    }

    int write(std::string_view text) {
        const std::lock_guard lock(_mutex);
        if (!_file.is_open() || (_lines == LinesPerFile && changeFiles() != ZOS_OK))
            return ZOS_FAILED;
        _file << text << '\n';
        if (++_lines % LinesPerFlush == 0)
            _file.flush();
        return ZOS_OK;
    }

private:
    static constexpr uint32_t LinesPerFile = 100'000;
    static constexpr uint32_t LinesPerFlush = 10;

    int start(const std::string& path) {
        // Zos_FileSave makes it readable for its owner alone.
        if (Zos_FileSave(path, {}) == ZOS_OK)
            _file.open(path, std::ios::binary);
        if (!_file.is_open())
            return rtc::mmeLog.failure("MME failed to open log file %s.", path.c_str());
        _path = path;
        _lines = 0;
        return ZOS_OK;
    }

    int changeFiles() {
        _file.close();
        std::string next = rtc::nextTraceFile("mme");
        // Ages count in seconds, so the file that was just filled may seem as old as the other.
        if (next == _path)
            next.replace(next.size() - std::string_view("0.log").size(), 1, next.ends_with("0.log") ? "1" : "0");
        return start(next);
    }

    std::mutex _mutex;
    std::ofstream _file;
    std::string _path;
    uint32_t _lines = 0;
};

} // namespace

int Mme_LogFileOpen() {
    return rtc::immortal<TraceLog>().open();
}

int Mme_TraceWrite(std::string_view text) {
    return rtc::immortal<TraceLog>().write(text);
}
