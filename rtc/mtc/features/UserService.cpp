#include "rtc/mtc/features/UserService.h"

#include "rtc/arc/ArcAgents.h"
#include "rtc/external/src/User/User.h"
#include "rtc/mtc/MtcLogin.h"
#include "rtc/mtc/api/Environment.h"
#include "rtc/mtc/features/SignIn.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rsd/MainThread.h"
#include "rtc/sessions/rsd/Rsd.h"

using namespace rtc;

MTC_UE_REASON Mtc_UeGetReasonCode(std::string_view reasonText) {
    constexpr std::pair<std::string_view, MTC_UE_REASON> Codes[] = {
        {"normal-error:username_exist", MTC_UE_REASON_EXISTS},
        {"normal-error:auth_code_error", MTC_UE_REASON_CODE_WRONG},
        {"normal-error:auth_code_expire", MTC_UE_REASON_CODE_EXPIRED},
        {"normal-error:auth_code_error_too_much", MTC_UE_REASON_TOO_MANY_TRIES},
        {"normal-error:auth_blocked", MTC_UE_REASON_BLOCKED},
    };
    for (const auto& [text, code] : Codes) {
        if (text == reasonText)
            return code;
    }
    return MTC_UE_REASON_OTHER;
}

Json mtc::reasonInfo(MTC_UE_REASON reason) {
    return Json::object({{MtcUeReasonKey, int(reason)}});
}

Json mtc::statusInfo(MTC_CLI_STATUS status) {
    return Json::object({{MtcCliStatusCodeKey, int(status)}});
}

Json mtc::failureOfCall(const char* step) {
    const std::string reason = Common::getLastReason().str();
    refuse(reason.c_str(), "%s failed %s.", step, reason.c_str());
    return reasonInfo(Mtc_UeGetReasonCode(reason));
}

int Mtc_UeSetProperty(uintptr_t cookie, const std::string& name, const std::string& value) {
    const auto& signIn = mtc::environment().signIn;
    if (name.empty())
        return mtc::refuse("Mtc.InvParm", "UeSetProperty invalid parameter.");
    if (!signIn)
        return mtc::refuse("Mtc.InvState", "UeSetProperty not start.");
    if (signIn->state() != mtc::SignIn::SignedIn)
        return mtc::refuse("Mtc.InvState", "UeSetProperty not login.");
    const std::shared_ptr agent = Arc_AcGetAgent(ArcUser);
    if (!agent)
        return mtc::refuse("Mtc.NoAgent", "UeSetProperty no user agent.");

    const auto onResult = [cookie, name](int result, const Reply& reply) {
        const bool stored = User::UserAgent::setUserProps_end(result, reply);
        Json info = stored ? Json() : mtc::failureOfCall("UeSetPropertyCallback");
        Rsd_EnbLeaveNtfn(stored ? MtcUeSetPropertyOkNotification : MtcUeSetPropertyDidFailNotification, cookie,
                         info.set(MtcUePropertyNameKey, name));
    };
    mtcLog.print(ZOS_LOG_FUNC, "UeSetProperty <%s>:<%s>.", name.c_str(), value.c_str());
    agent->setUserProps_begin(completion(signIn, agent, onResult), {{name, value}});
    return ZOS_OK;
}
