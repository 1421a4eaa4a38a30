#pragma once

#include "rtc/src/zos/Http.h"

#include <optional>

namespace rtc::mtc {

/// Posts the files of a folder one after another on the task "STSU", and deletes each that the server has taken.
/// The main thread owns it.
class ReportUploader {
public:
    /// Is asked on the main thread before each file, and gives none while nothing may be sent.
    using UrlSource = std::function<std::optional<std::string>()>;

    ReportUploader(std::string folder, UrlSource url);
    /// Breaks an upload off; its file stays.
    ~ReportUploader();
    ReportUploader(const ReportUploader&) = delete;
    ReportUploader& operator=(const ReportUploader&) = delete;

    /// False when the task could not be started.
    explicit operator bool() const { return _task != ZOS_TASK_NONE; }
    /// Goes on until a file is refused, or none is left.
    void schedule();

private:
    void postNext();
    void onStatus(const std::string& path, int status);

    const std::string _folder;
    const UrlSource _url;
    ZOS_TASK_ID _task = ZOS_TASK_NONE;
    /// The task's own; there is one while a file is on its way.
    std::optional<ZOS_HTTP> _connection;
};

} // namespace rtc::mtc
