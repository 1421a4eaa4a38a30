#include "rtc/mtc/MtcLogin.h"

#include "rtc/arc/ArcAccess.h"
#include "rtc/mtc/api/AccountDatabase.h"
#include "rtc/mtc/api/Environment.h"
#include "rtc/mtc/api/Login.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rne/Rne.h"
#include "rtc/src/toolbox/Text.h"

using namespace rtc;
using mtc::environment;

std::string Mtc_WithTcpFallback(std::string_view servers) {
    std::string result;
    for (const std::string_view entry : split(servers, ';')) {
        const auto parts = split(entry, ':');
        if (!result.empty())
            result += ';';
        result += entry;
        if (parts.size() == 3 && (parts[0] == "udp" || parts[0] == "sudp"))
            result += ":-pt";
    }
    return result;
}

int Mtc_Login(const std::string& userName, const MtcLoginParameters& parameters) {
    mtcApiLog.info("Login.");
    const auto login = environment().login;
    return login ? login->login(userName, parameters) : mtc::refuse("Mtc.NoEnv", "client not init.");
}

int Mtc_Logout() {
    mtcApiLog.info("Logout.");
    const auto login = environment().login;
    return login ? login->logout() : mtc::refuse("Mtc.NoEnv", "CliLogout invalid state.");
}

MtcLoginState Mtc_GetLoginState() {
    const auto login = environment().login;
    return login ? login->state() : MtcLoginState::Idle;
}

int Mtc_CliRefresh() {
    return environment().signIn ? Arc_AcRefresh() : ZOS_FAILED;
}

int Mtc_CliWakeup(bool awake) {
    return Arc_AcWakeup(awake);
}

int Mtc_CliSetPushParm(const std::string& json) {
    return Arc_AcSetPushParm(json);
}

int Mtc_CliSetDevInfo(const std::string& key, const std::string& value) {
    if (key.empty())
        return mtcLog.failure("CliSetDevInfo no key.");
    if (Mtc_DbGetValue(key) == value) {
        mtcLog.info("CliSetDevInfo same <%s:%s>.", key.c_str(), value.c_str());
        return ZOS_OK;
    }
    if (Mtc_DbSetValue(key, value) != ZOS_OK)
        return mtcLog.failure("CliSetDevInfo set <%s> failed.", key.c_str());
    if (Mtc_DbSetValue(MTC_DB_DEVICE_CHANGED, "1") != ZOS_OK)
        mtcLog.error("CliSetDevInfo set changed.");
    mtcLog.info("CliSetDevInfo set <%s:%s>.", key.c_str(), value.c_str());
    return ZOS_OK;
}

void Mtc_OnReachabilityChanged(uint32_t reachabilityFlags) {
    const RNE_NET_TYPE type = Rne_NetTypeOf(reachabilityFlags);
    Mtc_CliNetChanged(type);
    if (const auto login = environment().login; login && type != RNE_NET_NONE)
        login->onNetworkChanged();
}

int Mtc_CliNetChanged(int networkType) {
    return Arc_AcNetChanged(networkType != RNE_NET_NONE);
}

int Mtc_CliSubsNetChanged(std::function<void(int)> callback) {
    return Rne_SubsNetChanged(std::move(callback));
}

int Mtc_CliGetNetType() {
    int type = 0;
    return Rne_GetAccNetType(type) == ZOS_OK ? type : -1;
}

std::optional<std::string> Mtc_UeGetAccountId() {
    return Arc_AcGetAid();
}
