#include "rtc/mtc/features/ServiceNotices.h"

#include "rtc/mtc/MtcServices.h"
#include "rtc/mtc/api/MtcClient.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/names/MtcLoginNames.h"
#include "rtc/sessions/rsd/MainThread.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/util/Files.h"

using namespace rtc;

namespace {

struct ServiceNotices {
    std::optional<MessageSubscription> diagnosis;
    std::optional<MessageSubscription> documents;
};

void onDiagnosis(Common::StrStrMap params, const Common::Stream&) {
    if (!params.contains("Method"))
        return mtcLog.error("DiagProcMsg no method.");
    mtcLog.info("DiagProcMsg %s.", params["Method"].c_str());
    Json info = Json::object({{MtcDiagMethodKey, params["Method"].str()}});
    if (params.contains("Id"))
        info.set(MtcDiagIdKey, params["Id"].str());
    if (params.contains("Expires"))
        info.set(MtcDiagExpiresTimeKey, params["Expires"].toLong(0));
    Rsd_EnbLeaveNtfn(MtcDiagRequestReceivedNotification, 0, std::move(info));
}

void onDocument(Common::StrStrMap params, const Common::Stream&) {
    if (!params.contains("type"))
        return mtcLog.error("DsrMsgReciver no type.");
    const bool converted = params["type"] == "convert-success";
    if (!converted && params["type"] != "convert-failed")
        return mtcLog.error("DsrMsgReciver unknown %s.", params["type"].c_str());
    if (!params.contains("docId"))
        return mtcLog.error("DsrMsgReciver no id.");
    mtcLog.info("DsrMsgReciver convert <%s> %s.", params["docId"].c_str(), converted ? "OK" : "failed");
    Rsd_EnbLeaveNtfn(converted ? MtcDsrConvertOkNotification : MtcDsrConvertDidFailNotification, 0,
                     Json::object({{"Id", params["docId"].str()}}));
}

} // namespace

int Mtc_DiagInit() {
    if (!immortal<ServiceNotices>().diagnosis.emplace("Diagnosis", onDiagnosis))
        return mtcLog.failure("DiagInit add message receiver.");
    return ZOS_OK;
}

void Mtc_DiagDestroy() {
    immortal<ServiceNotices>().diagnosis.reset();
    mtcLog.info("DiagDestroy remove message receiver.");
}

int Mtc_DsrInit() {
    const std::string folder = Mtc_ProfGetDir() + "/vexd";
    if (Zos_DirMake(folder) != ZOS_OK)
        return mtcLog.failure("DsrMgr::Init create <%s>.", folder.c_str());
    mtcLog.info("DsrMgr::Init <%s>.", folder.c_str());
    immortal<ServiceNotices>().documents.emplace("DocumentSharing", onDocument);
    return ZOS_OK;
}

void Mtc_DsrDestroy() {
    immortal<ServiceNotices>().documents.reset();
}
