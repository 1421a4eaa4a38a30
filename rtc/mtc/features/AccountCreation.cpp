#include "rtc/mtc/features/AccountCreation.h"

#include "rtc/arc/ArcAgents.h"
#include "rtc/external/src/User/User.h"
#include "rtc/mtc/api/AccountDatabase.h"
#include "rtc/mtc/api/Environment.h"
#include "rtc/mtc/api/MtcClient.h"
#include "rtc/mtc/features/SignIn.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rsd/MainThread.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/src/toolbox/Setting.h"

using namespace rtc;
using Common::String, mtc::environment, rtc::User::UserEntryAgent;

namespace {

constexpr char DefaultRsaAccountPassword[] = "QxvTak8062913";

struct Request {
    uintptr_t cookie;
    std::optional<std::string> userName;
    std::string password;

    void fail(Json info) const { Rsd_EnbLeaveNtfn(MtcUeCreateDidFaillNotification, cookie, std::move(info)); }
};

void onCreated(const Request& request, int result, const Reply& reply) {
    String privateId;
    String givenName;
    if (!UserEntryAgent::createUser_end(result, reply, privateId, givenName))
        return request.fail(mtc::failureOfCall("UeCreateCallback"));
    const std::string ownName = request.userName.value_or("");
    Mtc_UeDbSetId(MTC_USER_ID_USERNAME, ownName.empty() ? givenName.str() : ownName);
    Mtc_UeSetIdType(MTC_USER_ID_USERNAME);
    Mtc_UeDbSetPassword(request.password);
    Mtc_DbSetValue(MTC_DB_PRIVATE_ID, privateId.str());
    Mtc_ProfSaveProv();
    Rsd_EnbLeaveNtfn(MtcUeCreateOkNotification, request.cookie);
}

void Mtc_UeCreateAccount(const Request& request) {
    const std::shared_ptr agent = Arc_AcGetAgent(ArcUserEntry);
    if (!agent) {
        mtcLog.error("UeCreateAccount no user entry agent.");
        return request.fail(mtc::reasonInfo(MTC_UE_REASON_NO_AGENT));
    }
    mtcLog.info("UeCreateAccount %s.", request.userName.value_or("for annoymity").c_str());
    User::RelationVec identities;
    if (request.userName)
        identities.push_back({"username", *request.userName});
    agent->createUser_begin(completion(environment().signIn, agent, std::bind_front(onCreated, request)), identities,
                            request.password, request.userName.has_value(), {});
}

void onRegistrationKnown(const Request& request, int result, const Reply& reply) {
    int registration = 0;
    const bool isTaken =
        UserEntryAgent::getRegisterInfo_end(result, reply, registration) && registration != 0 && registration != 4;
    isTaken ? request.fail(mtc::reasonInfo(MTC_UE_REASON_EXISTS)) : Mtc_UeCreateAccount(request);
}

void onProvisioned(const Request& request, std::optional<MTC_CLI_STATUS> failure) {
    if (failure) {
        mtcLog.error("UeCreateOnArcDidProvision failed.");
        request.fail(mtc::statusInfo(*failure));
    } else if (Mtc_UeCreate(request.cookie, request.userName, request.password) != ZOS_OK) {
        request.fail(mtc::reasonInfo(MTC_UE_REASON_NO_AGENT));
    }
}

} // namespace

int Mtc_UeCreate(uintptr_t cookie, const std::optional<std::string>& userName, const std::string& password) {
    const auto& signIn = environment().signIn;
    if (!signIn)
        return mtc::refuse("Mtc.NoEnv", "UeCreate null env.");
    Request request{cookie, userName, password};
    if (!signIn->provisioning().isDone())
        return signIn->provisioning().start(std::bind_front(onProvisioned, request));

    const bool isAnonymous = userName.value_or("").empty();
    if (isAnonymous)
        mtcLog.info("UeCreate null username for anonymity.");
    else if (Mtc_UeDbIsRsaMode())
        request.password = setting("rtc.rsa_account_password", DefaultRsaAccountPassword);
    if (request.password.empty())
        return mtc::refuse("Mtc.NoPwd", "UeCreate no password.");
    if (isAnonymous) {
        Mtc_UeCreateAccount(request);
        return ZOS_OK;
    }

    const std::shared_ptr agent = Arc_AcGetAgent(ArcUserEntry);
    if (!agent)
        return mtc::refuse("Mtc.NoAgent", "UeCreate no user entry agent.");
    mtcLog.info("UeCreate %s %s.", userName->c_str(), HiddenSecret);
    agent->getRegisterInfo_begin(completion(signIn, agent, std::bind_front(onRegistrationKnown, request)),
                                 {"username", *userName});
    return ZOS_OK;
}
