#include "rtc/mtc/MtcUser.h"

#include "rtc/mtc/api/AccountDatabase.h"
#include "rtc/mtc/api/Environment.h"
#include "rtc/sessions/msf/MsfLog.h"

using namespace rtc;

std::optional<std::string> Mtc_UserFormUri(int type, std::string_view idText) {
    const std::string id(idText);
    const char* typeText = Mtc_UserIdTypeText(type);
    const std::string realm = Mtc_DbGetValue(MTC_DB_REALM).value_or("");
    if (id.empty()) {
        mtcLog.error("UserFormUri no ID.");
    } else if (!typeText) {
        mtcLog.error("UserFormUri invalid type %d.", type);
    } else if (!Mtc_UserIsValidId(MTC_USER_ID_TYPE(type), id)) {
        mtcLog.error("UserFormUri inv %s<%s>.", typeText, id.c_str());
    } else if (realm.empty()) {
        mtcLog.error("UserFormUri no realm.");
    } else {
        const std::string uri = "[" + std::string(typeText) + ":" + id + "@" + realm + "]";
        mtcLog.debug("UserFormUri %d<%s> <%s>.", type, id.c_str(), uri.c_str());
        return uri;
    }
    return std::nullopt;
}

int Mtc_SetLastReason(std::string reason) {
    mtc::Environment& env = mtc::environment();
    const std::lock_guard lock(env.lastReasonMutex);
    env.lastReason = std::move(reason);
    return ZOS_OK;
}

std::string Mtc_GetLastReason() {
    mtc::Environment& env = mtc::environment();
    const std::lock_guard lock(env.lastReasonMutex);
    return env.lastReason;
}
