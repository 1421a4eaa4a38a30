// The part of the sign-in that gets a password for an authorisation code.

#include "rtc/arc/ArcAgents.h"
#include "rtc/arc/ArcConfig.h"
#include "rtc/external/src/User/User.h"
#include "rtc/mtc/MtcLogin.h"
#include "rtc/mtc/api/AccountDatabase.h"
#include "rtc/mtc/api/Environment.h"
#include "rtc/mtc/api/MtcClient.h"
#include "rtc/mtc/features/SignIn.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rsd/MainThread.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/src/base64/Base64.h"
#include "rtc/src/toolbox/Text.h"
#include "rtc/src/zos/Time.h"

namespace rtc::mtc {
namespace {

using std::chrono::seconds;
using User::UserEntryAgent;

constexpr seconds CodeWait{60};
constexpr seconds ShortestPeriod{30};
/// A timer counts its milliseconds in 32 bits, so a longer period is watched in stages.
constexpr seconds LongestWatch = std::chrono::days(20);

User::Relation identityOf(const std::string& id) {
    return {Mtc_DbGetValue(MTC_DB_ID_TYPE).value_or(""), id};
}

uint32_t storedTime(const char* key) {
    return parseNumber<uint32_t>(Mtc_DbGetValue(key).value_or("")).value_or(0);
}

} // namespace

int SignIn::refreshAuthorisation() {
    if (_state != SignedIn)
        return refuse("Mtc.InvState", "UeRefreshAuth invalid state %d.", _state);
    return requestAuthorisation("UeRefreshAuth");
}

int SignIn::requestAuthorisation(const char* step) {
    const std::shared_ptr agent = Arc_AcGetAgent(ArcUserEntry);
    if (!agent)
        return refuse("Mtc.NoAgent", "%s no UserEntryAgent.", step);
    const std::string account = Mtc_UeDbGetId().value_or("");
    if (account.empty())
        return refuse("Mtc.NoAccount", "%s no account.", step);

    mtcLog.info("%s request %s.", step, account.c_str());
    _isAuthorising = true;
    const auto onResult = [this, account](int result, const Reply& reply) {
        Common::StrStrMap answer;
        if (!UserEntryAgent::requestAuth_end(result, reply, answer))
            return failAuthorisation(failureOfCall("UeEntryRequestAuthCodeCallback"));
        onNonce(account, answer["authCode"].str());
    };
    agent->requestAuth_begin(completion(weak_from_this(), agent, onResult), identityOf(account), Arc_CfgGetDeviceId(),
                             {"rsaAuth", {}});
    return ZOS_OK;
}

void SignIn::onNonce(const std::string& account, const std::string& nonce) {
    if (nonce.empty()) {
        mtcLog.error("MtcLoginRequestAuthCodeCallback no nonce.");
        return failAuthorisation(reasonInfo(MTC_UE_REASON_NO_NONCE));
    }
    if (!mayAuthorise())
        return;
    mtcLog.info("MtcLoginRequestAuthCodeCallback nonce %s.", nonce.c_str());
    _codeTimer.startOnce(ZOS_TASK_MAIN, CodeWait, [this] { promptAuthCode(""); });
    mtcLog.info("UeWaitAuthCodeTmr expired in %d secs", int(CodeWait.count()));
    Rsd_EnbLeaveNtfn(MtcUeAuthorizationRequireNotification, 0,
                     Json::object({{MtcUeAuthNonceKey, nonce}, {MtcUeUriKey, account}}));
}

int SignIn::promptAuthCode(const std::string& code) {
    if (!mayAuthorise())
        return refuse("Mtc.InvState", "UePromptAuthCode invalid state %d.", _state);
    _codeTimer.stop();
    if (sendAuthCode(code) == ZOS_OK)
        return ZOS_OK;
    failAuthorisation(_state == SigningIn ? statusInfo(MTC_CLI_ERR_AUTH_CODE) : Json());
    return ZOS_FAILED;
}

int SignIn::sendAuthCode(const std::string& text) {
    if (text.empty())
        return refuse("Mtc.NoAuth", "UePromptAuthCode no auth code.");
    const auto lines = decodeBase64(text);
    if (!lines)
        return refuse("Mtc.AuthFail", "UePromptAuthCode decode auth code.");
    const auto code = AuthorisationCode::read(*lines);
    if (code.begin == 0 || code.begin >= code.end)
        return refuse("Mtc.AuthFail", "UePromptAuthCode invalid time.");
    if (code.id.empty())
        return refuse("Mtc.InvId", "UePromptAuthCode no id.");
    const std::shared_ptr agent = Arc_AcGetAgent(ArcUserEntry);
    if (!agent)
        return refuse("Mtc.NoAgent", "UePromptAuthCode no user entry agent.");

    const User::Relation identity = identityOf(code.id);
    mtcLog.info("UePromptAuthCode %s %s.", identity.type.c_str(), identity.id.c_str());
    mtcLog.debug("UePromptAuthCode %s.", HiddenSecret);
    const auto onResult = [this, code](int result, const Reply& reply) {
        Common::String password;
        if (!UserEntryAgent::getPwdWithAuthCode_end(result, reply, password))
            return failAuthorisation(failureOfCall("MtcPromptAuthCodeCallback"));
        onPassword(code, password.str());
    };
    agent->getPwdWithAuthCode_begin(completion(weak_from_this(), agent, onResult), identity, Arc_CfgGetDeviceId(),
                                    text);
    return ZOS_OK;
}

void SignIn::onPassword(const AuthorisationCode& code, const std::string& password) {
    if (!mayAuthorise())
        return;
    _isAuthorising = false;
    Mtc_DbSetValue(MTC_DB_PASSWORD, password);
    Mtc_DbSetValue(MTC_DB_AUTH_BEGIN, std::to_string(code.begin));
    Mtc_DbSetValue(MTC_DB_AUTH_END, std::to_string(code.end));
    Mtc_ProfSaveProv();
    watchExpiry("UeDbSetAuthPeriod");
    if (_state == SignedIn)
        Rsd_EnbLeaveNtfn(MtcUeAuthorizationRefreshOkNotification);
    else if (login(_force) != ZOS_OK)
        end(MtcCliServerLoginDidFailNotification, {});
}

void SignIn::failAuthorisation(Json info) {
    if (_state == SigningIn)
        end(MtcCliServerLoginDidFailNotification, std::move(info));
    else if (_state == SignedIn)
        Rsd_EnbLeaveNtfn(MtcUeAuthorizationRefreshDidFailNotification, 0, std::move(info));
}

bool SignIn::resumeAuthorisation() {
    const uint32_t begin = storedTime(MTC_DB_AUTH_BEGIN);
    const bool isValid = begin != 0 && Zos_Time() >= begin && Zos_Time() < storedTime(MTC_DB_AUTH_END);
    if (isValid)
        watchExpiry("UeDbAuthIsValid");
    return isValid;
}

void SignIn::watchExpiry(const char* step) {
    const seconds left = std::max(seconds(storedTime(MTC_DB_AUTH_END) - Zos_Time()), ShortestPeriod);
    mtcLog.info("%s expired in %d secs", step, int(left.count()));
    _expiryTimer.startOnce(ZOS_TASK_MAIN, std::min(left, LongestWatch), [this, left] {
        if (left > LongestWatch && resumeAuthorisation())
            return;
        clearAuthorisation();
        Rsd_EnbLeaveNtfn(MtcUeAuthorizationExpiredNotification);
    });
}

void SignIn::clearAuthorisation() {
    for (const char* key : {MTC_DB_PASSWORD, MTC_DB_AUTH_BEGIN, MTC_DB_AUTH_END})
        Mtc_DbSetValue(key, std::nullopt);
    _expiryTimer.stop();
    Mtc_ProfSaveProv();
}

} // namespace rtc::mtc

int Mtc_UePromptAuthCode(const std::string& code) {
    const auto signIn = rtc::mtc::environment().signIn;
    return signIn ? signIn->promptAuthCode(code) : rtc::mtc::refuse("Mtc.InvState", "UePromptAuthCode not start.");
}

int Mtc_UeRefreshAuth() {
    const auto signIn = rtc::mtc::environment().signIn;
    return signIn ? signIn->refreshAuthorisation() : rtc::mtc::refuse("Mtc.InvState", "UeRefreshAuth not start.");
}
