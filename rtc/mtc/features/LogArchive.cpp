#include "rtc/mtc/features/LogArchive.h"

#include "Common/Time.h"
#include "rtc/arc/ArcConfig.h"
#include "rtc/mtc/MtcServices.h"
#include "rtc/mtc/api/Environment.h"
#include "rtc/mtc/api/MtcClient.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/profiles/Msp.h"
#include "rtc/sessions/rsd/MainThread.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/toolbox/Text.h"
#include "rtc/src/util/Archive.h"
#include "rtc/src/util/Files.h"
#include "rtc/src/zos/Http.h"

#include <filesystem>
#include <set>

using namespace rtc;

namespace {

constexpr int64_t ShortestPauseMs = 120'000;
constexpr char Boundary[] = "mtcfileupload";

/// One commit. Its archive file goes with it.
struct Upload {
    ~Upload() {
        if (!archivePath.empty())
            Zos_FileRemove(archivePath);
    }

    uintptr_t cookie = 0;
    HttpRequest request;
    /// Empty when there is nothing to pack.
    std::string archivePath;
    ZOS_HTTP connection;
};

struct Uploads {
    std::set<std::shared_ptr<Upload>> running;
    Stopwatch sinceCommit = Stopwatch::due();
    ZOS_TASK_ID packingTask = ZOS_TASK_NONE;
};

HttpRequest formFor(const Json& parameters) {
    const ServiceAddress server = Msp_GetService(MspService::LogUpload).value_or(SystemProfile().logUpload);
    HttpRequest request{.url = formatText("https://%s:%d%s", server.host.c_str(), server.port, server.path.c_str()),
                        .post = true,
                        .headers = {{"Content-Type", std::string("multipart/form-data; boundary=") + Boundary}},
                        .boundary = Boundary};
    const std::pair<const char*, std::string> fields[] = {{"username", Mtc_ProfGetCurUser().value_or("")},
                                                          {"reason", std::string(parameters["Memo"].asString())},
                                                          {"deviceid", std::string(parameters["DeviceId"].asString())},
                                                          {"appkey", Arc_CfgGetAppKey()}};
    for (const auto& [name, value] : fields) {
        if (!value.empty())
            request.parts.push_back({formatText("Content-Disposition: form-data; name=\"%s\"\r\n\r\n", name), value});
    }
    return request;
}

std::string archiveFolder() {
    if (std::string folder = Mtc_ProfGetTempDir(); !folder.empty())
        return folder;
    return std::filesystem::path(Mtc_CliGetLogDir() + "/..").lexically_normal().string();
}

bool pack(const std::string& archivePath, const Json& paths) {
    auto archive = Zos_AcvNew(archivePath, /*gzip=*/true);
    if (!archive) {
        mtcLog.error("AcvPackage new archive.");
        return false;
    }
    // A log file may be rolled away meanwhile; the others are still worth having.
    for (const Json& path : paths.items()) {
        mtcLog.info("AcvPackage add <%s>.", std::string(path.asString()).c_str());
        Zos_AcvAddPath(*archive, std::string(path.asString()));
    }
    return Zos_AcvEnd(std::move(archive)) == ZOS_OK;
}

void finish(const std::weak_ptr<Upload>& weak, bool succeeded) {
    const auto upload = weak.lock();
    if (!upload)
        return;
    mtcLog.info("AcvHttpProcStatus %s.", succeeded ? "ok" : "failed");
    Rsd_EnbLeaveNtfn(succeeded ? MtcAcvCommitOkNotification : MtcAcvCommitDidFailNotification, upload->cookie);
    immortal<Uploads>().running.erase(upload);
}

void send(const std::shared_ptr<Upload>& upload) {
    mtcLog.info("AcvCommitJ conn <%s>.", upload->request.url.c_str());
    upload->connection = Zos_HttpConn(upload->request, ZOS_TASK_MAIN,
                                      [weak = std::weak_ptr(upload)](int status) { finish(weak, status == 200); });
}

/// Packing a folder can take long, so it has a task of its own, which gets copies of all that it needs.
int packAndSend(const std::shared_ptr<Upload>& upload, const Json& paths) {
    ZOS_TASK_ID& task = immortal<Uploads>().packingTask;
    if (task == ZOS_TASK_NONE && Zos_ModTaskStart({.name = "ACVP", .ownThread = true}, task) != ZOS_OK)
        return mtcLog.failure("AcvCommitJ start task.");
    return Zos_ModPerform(task, [weak = std::weak_ptr(upload), archivePath = upload->archivePath, paths] {
        const bool packed = pack(archivePath, paths);
        performOnMain(weak, [weak, packed] { packed ? send(weak.lock()) : finish(weak, false); });
    });
}

} // namespace

int Mtc_AcvCommitJ(uintptr_t cookie, const std::string& json) {
    const Json parameters = Json::parse(json).value_or(Json());
    if (!parameters.isObject())
        mtcLog.warn("AcvCommitJ no parameter.");
    Uploads& uploads = immortal<Uploads>();
    if (!parameters["Enforced"].asBool() && uploads.sinceCommit.elapsed() <= ShortestPauseMs)
        return mtcLog.failure("AcvCommitJ too often.");
    const std::string name(parameters["ArchiveName"].asString());
    // It becomes part of a path and of a header.
    if (name.find_first_of("/\"\r\n") != name.npos)
        return mtcLog.failure("AcvCommitJ package %s.", name.c_str());

    const auto upload = std::make_shared<Upload>();
    upload->cookie = cookie;
    upload->request = formFor(parameters);
    if (name.empty() || parameters["Paths"].items().empty()) {
        send(upload);
    } else {
        upload->archivePath = archiveFolder() + "/" + name;
        upload->request.parts.push_back(
            {.header = "Content-Type: application/x-gzip\r\nContent-Disposition: form-data; "
                       "name=\"upfile\"; filename=\"" +
                       name + "\"\r\n\r\n",
             .file = upload->archivePath});
        if (packAndSend(upload, parameters["Paths"]) != ZOS_OK)
            return mtcLog.failure("AcvCommitJ package %s.", name.c_str());
    }
    uploads.running.insert(upload);
    uploads.sinceCommit.restart();
    mtcLog.info("AcvCommitJ %s.", name.c_str());
    return ZOS_OK;
}

int Mtc_AcvCommitLogs() {
    mtc::Environment& environment = mtc::environment();
    std::string deviceId = environment.provisions.extension("device").value_or("");
    if (deviceId.empty()) {
        deviceId = Mtc_CliGetDevId();
        environment.provisions.setExtension("device", deviceId);
    }
    std::string appName = environment.host.bundleName;
    std::erase(appName, ' ');
    const std::string time = Common::formatTime("%04d%02d%02d_%02d%02d", wallMs()).str();

    Zos_LogFlush();
    const Json parameters =
        Json::object({{"Memo", appName},
                      {"DeviceId", deviceId},
                      {"ArchiveName", appName + "_" + environment.host.bundleVersion + "_" + time + ".tgz"},
                      {"Paths", Json().append(Mtc_CliGetLogDir())}});
    return Mtc_AcvCommitJ(0, parameters.print());
}

void Mtc_AcvDestroy() {
    Uploads& uploads = immortal<Uploads>();
    if (uploads.packingTask != ZOS_TASK_NONE)
        Zos_ModTaskStop(std::exchange(uploads.packingTask, ZOS_TASK_NONE));
    uploads.running.clear();
}
