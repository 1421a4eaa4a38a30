#include "rtc/mtc/features/ReportUploader.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/src/util/Files.h"

namespace rtc::mtc {

ReportUploader::ReportUploader(std::string folder, UrlSource url) : _folder(std::move(folder)), _url(std::move(url)) {
    Zos_ModTaskStart({.name = "STSU", .queueSize = 10, .ownThread = true}, _task);
}

ReportUploader::~ReportUploader() {
    if (_task != ZOS_TASK_NONE)
        Zos_ModTaskStop(_task);
}

void ReportUploader::schedule() {
    Zos_ModPerform(_task, [this] { postNext(); });
}

void ReportUploader::postNext() {
    // A second round would post the same file again.
    if (_connection)
        return;
    std::optional<std::string> url;
    if (Zos_ModPerformX(ZOS_TASK_MAIN, [&] { url = _url(); }) != ZOS_OK || !url)
        return;
    for (const std::string& name : Zos_DirRead(_folder)) {
        const std::string path = _folder + "/" + name;
        if (!Zos_FileIsExist(path))
            continue;
        const auto text = Zos_FileLoad(path);
        if (!text) {
            mtcLog.error("StsSchdUpload read <%s>.", path.c_str());
            continue;
        }
        mtcLog.info("StsSchdUpload post <%s>.", path.c_str());
        HttpRequest request{
            .url = *url, .post = true, .headers = {{"Content-Type", "text/plain"}}, .parts = {{.content = *text}}};
        _connection = Zos_HttpConn(std::move(request), _task, [this, path](int status) { onStatus(path, status); });
        return;
    }
}

void ReportUploader::onStatus(const std::string& path, int status) {
    _connection.reset();
    // A file that can't be deleted would be posted without end.
    if (status != 200 || Zos_FileRemove(path) != ZOS_OK)
        return mtcLog.error("StsHttpProcStatus <%s> failed.", path.c_str());
    mtcLog.info("StsHttpProcStatus <%s> OK.", path.c_str());
    postNext();
}

} // namespace rtc::mtc
