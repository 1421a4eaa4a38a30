#include "rtc/mtc/features/CallStatistics.h"

#include "rtc/arc/ArcConfig.h"
#include "rtc/mtc/MtcCall.h"
#include "rtc/mtc/api/AccountDatabase.h"
#include "rtc/mtc/api/Environment.h"
#include "rtc/mtc/api/MtcClient.h"
#include "rtc/mtc/features/CallReport.h"
#include "rtc/mtc/features/ReportUploader.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/names/MtcLoginNames.h"
#include "rtc/sessions/profiles/Msp.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/toolbox/Text.h"
#include "rtc/src/util/Files.h"
#include "rtc/src/zos/OwnedTimer.h"
#include "rtc/src/zos/Time.h"

#include <map>

using namespace rtc;
using namespace std::chrono_literals;
using mtc::CallRecord;

namespace {

constexpr int64_t ShortestReportedSeconds = 10;
constexpr auto UploadPeriod = 1h;

std::string uploadFolder() {
    return Mtc_ProfGetDir() + "/upload";
}

void addCallTime(const CallRecord& record) {
    mtc::Provisions& provisions = mtc::environment().provisions;
    const auto startedMinutes = uint32_t((record.duration + 59) / 60);
    (record.hasVideo ? provisions.videoCallLength : provisions.voiceCallLength) += startedMinutes * 60;
    mtcLog.info("StsAddCallTime len %u video %u voice %u", startedMinutes * 60, provisions.videoCallLength,
                provisions.voiceCallLength);
    provisions.save();
}

void Mtc_StsSaveCallInfo(const std::string& report) {
    const std::string folder = uploadFolder();
    if (Zos_DirMake(folder) != ZOS_OK)
        return mtcLog.error("StsSaveCallInfo create <%s>.", folder.c_str());
    std::string path;
    // Two calls can end within one millisecond.
    for (int64_t time = wallMs(); path.empty() || Zos_FileIsExist(path); ++time)
        path = formatText("%s/callsts-%u-%u.xml", folder.c_str(), unsigned(time / 1000), unsigned(time % 1000));
    const bool isSaved = Zos_FileSave(path, report) == ZOS_OK;
    mtcLog.print(isSaved ? ZOS_LOG_INFO : ZOS_LOG_ERROR, "StsSaveCallInfo save <%s>.", path.c_str());
    std::string shown = report;
    if (const std::string key = Arc_CfgGetAppKey(); !key.empty() && shown.find(key) != shown.npos)
        shown.replace(shown.find(key), key.size(), HiddenSecret);
    mtcLog.info("%s.", shown.c_str());
}

class CallStatistics {
public:
    CallStatistics() : _uploader(uploadFolder(), [this] { return uploadUrl(); }) {
        onCall(MtcCallOutgoingNotification, [this](MTC_CALL_ID id) { onBegin(id, /*isOrigin=*/true); });
        onCall(MtcCallIncomingNotification, [this](MTC_CALL_ID id) { onBegin(id, /*isOrigin=*/false); });
        onCall(MtcCallTalkingNotification, [this](MTC_CALL_ID id) { onTalking(id); });
        for (const char* end : {MtcCallDidTermNotification, MtcCallTermedNotification, MtcCallErrorNotification})
            onCall(end, [this](MTC_CALL_ID id) { onEnd(id); });
        _subscriptions.push_back(
            Rsd_EnbRegNtfnCb(MtcCliServerLoginOkNotification, [this](const RsdNtfn&) { _uploader.schedule(); }));
        _uploadTimer.startPeriodic(ZOS_TASK_MAIN, UploadPeriod, [this] { _uploader.schedule(); });
    }

    bool canUpload() const { return bool(_uploader); }

private:
    void onCall(const char* notification, std::function<void(MTC_CALL_ID)> handler) {
        _subscriptions.push_back(Rsd_EnbRegNtfnCb(notification, [handler](const RsdNtfn& posted) {
            handler(MTC_CALL_ID(posted.userInfo[MtcCallIdKey].asInt()));
        }));
    }

    void onBegin(MTC_CALL_ID id, bool isOrigin) {
        const char* step = isOrigin ? "StsOnCallOutgoing" : "StsOnCallIncoming";
        if (_calls.contains(id))
            return mtcLog.warn("%s same sess<%u>.", step, id);
        mtcLog.info("%s <%u>", step, id);
        const MTC_USER_ID_TYPE login = Mtc_UeGetIdType();
        const bool isAddress = login == MTC_USER_ID_PHONE || login == MTC_USER_ID_EMAIL;
        const std::string own = Mtc_UeDbGetId(isAddress ? login : MTC_USER_ID_USERNAME).value_or("");
        const std::string peer = Mtc_CallGetPeerName(id);
        _calls[id] = {.callId = isOrigin ? "" : Mtc_CallGetCallId(id),
                      .caller = isOrigin ? own : peer,
                      .callee = isOrigin ? peer : own,
                      .isOrigin = isOrigin,
                      .beginTime = Zos_Time()};
    }

    void onTalking(MTC_CALL_ID id) {
        if (!_calls.contains(id))
            return mtcLog.error("StsOnCallTalking no sess<%u>.", id);
        CallRecord& record = _calls[id];
        record.talkStart = Zos_Time();
        record.hasVideo = Mtc_CallHasVideo(id);
        record.callId = Mtc_CallGetCallId(id);
    }

    void onEnd(MTC_CALL_ID id) {
        const auto ended = _calls.extract(id);
        if (!ended)
            return mtcLog.error("StsOnCallTerm no sess<%u>.", id);
        CallRecord& record = ended.mapped();
        if (record.talkStart != 0) {
            // The date may have been set back meanwhile.
            record.duration = std::max<int64_t>(Zos_Time() - record.talkStart, 0);
            addCallTime(record);
        }
        if (record.duration >= ShortestReportedSeconds)
            Mtc_StsSaveCallInfo(mtc::callReport(id, record));
        else
            mtcLog.warn("StsOnCallTerm sess<%u> too short.", id);
    }

    std::optional<std::string> uploadUrl() const {
        if (!_calls.empty()) {
            mtcLog.info("StsSchdUpload collecting.");
            return std::nullopt;
        }
        const auto server = Msp_GetService(MspService::Statistics);
        if (!server)
            return std::nullopt;
        return formatText("http://%s:%d%s", server->host.c_str(), server->port, server->path.c_str());
    }

    std::map<MTC_CALL_ID, CallRecord> _calls;
    mtc::ReportUploader _uploader;
    std::vector<RSD_SUBSCRIPTION> _subscriptions;
    OwnedTimer _uploadTimer;
};

std::optional<CallStatistics>& statistics() {
    return immortal<std::optional<CallStatistics>>();
}

} // namespace

int Mtc_StsInit() {
    if (!statistics().emplace().canUpload())
        return mtcLog.failure("StsInit start task.");
    mtcLog.info("StsInit.");
    return ZOS_OK;
}

void Mtc_StsDestroy() {
    mtcLog.info("StsDestroy.");
    statistics().reset();
}
