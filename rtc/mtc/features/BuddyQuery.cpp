#include "rtc/arc/ArcAgents.h"
#include "rtc/external/src/Account/Account.h"
#include "rtc/external/src/Group/Group.h"
#include "rtc/external/src/User/User.h"
#include "rtc/mtc/MtcServices.h"
#include "rtc/mtc/MtcUser.h"
#include "rtc/mtc/api/Environment.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/names/MtcLoginNames.h"
#include "rtc/sessions/names/UserUri.h"
#include "rtc/sessions/rsd/MainThread.h"
#include "rtc/sessions/rsd/Rsd.h"

using namespace rtc;

namespace {

constexpr char LoginInfo[] = "Public.LoginInfo";
constexpr char LogPrefix[] = "MtcBuddyQueryLoginPropertiesCallback";

enum Status { NotFound = 0, Offline = 1, Online = 3 };

/// Three calls in a row: whether the user exists, the login information, and the state of the user's sessions. Only a
/// failure of the last fails the query. It lives as long as one of them is under way.
class BuddyQuery : public std::enable_shared_from_this<BuddyQuery> {
public:
    BuddyQuery(uintptr_t cookie, std::string uri) : _cookie(cookie), _uri(std::move(uri)) {}

    void find(const std::shared_ptr<const User::UserEntryAgent>& agent, const MtcUserUri& user) {
        agent->findContacts_begin(then(agent, &BuddyQuery::onFound), {}, user.type, {user.id});
    }

private:
    Common::Handle<Common::AgentAsync> then(std::shared_ptr<const void> agent,
                                            void (BuddyQuery::*step)(int, const Reply&)) {
        return completion(Rsd_Lifetime(), std::move(agent), std::bind_front(step, shared_from_this()));
    }

    void onFound(int result, const Reply& reply) {
        Common::StrStrMap found;
        if (!User::UserEntryAgent::findContacts_end(result, reply, found)) {
            mtcLog.error("%s failed %s.", LogPrefix, Common::getLastReason().c_str());
        } else if (found.empty()) {
            mtcLog.info("%s not found.", LogPrefix);
            return answer(NotFound);
        } else if (const std::shared_ptr group = Arc_AcGetAgent(ArcGroup)) {
            return group->getPropsPrefixs_begin(then(group, &BuddyQuery::onLoginInfo), {LoginInfo});
        } else {
            mtcLog.error("%s no group.", LogPrefix);
        }
        askForSessions();
    }

    void onLoginInfo(int result, const Reply& reply) {
        Common::StrStrMap properties;
        if (!Group::GroupAgent::getPropsPrefixs_end(result, reply, properties))
            mtcLog.error("%s query failed %s.", LogPrefix, Common::getLastReason().c_str());
        else if (!properties.contains(LoginInfo))
            mtcLog.info("%s no info.", LogPrefix);
        else
            _info = Json::parse(properties[LoginInfo].view()).value_or(Json());
        askForSessions();
    }

    void askForSessions() {
        if (const std::shared_ptr accounts = Arc_AcGetAgent(ArcAccountEntry))
            return accounts->getAccountStatus_begin(then(accounts, &BuddyQuery::onSessions), _uri);
        mtcLog.error("%s no agent.", LogPrefix);
        answer(Offline, "Mtc.NoAgent");
    }

    void onSessions(int result, const Reply& reply) {
        Common::StrIntMap sessions;
        if (!Account::AccountEntryAgent::getAccountStatus_end(result, reply, sessions)) {
            const std::string reason = Common::getLastReason().str();
            mtcLog.error("%s query %s.", LogPrefix, reason.c_str());
            return answer(Offline, reason);
        }
        // A session's own scale runs the other way, from 0 for online.
        int best = Offline;
        for (const auto& [id, status] : sessions)
            best = status >= 0 ? std::max(best, Online - status) : best;
        mtcLog.info("%s state <%d>.", LogPrefix, best);
        answer(best);
    }

    void answer(int status, const std::optional<std::string>& failure = {}) {
        _info.set(MtcBuddyUriKey, _uri).set("Status", status);
        if (failure) {
            _info.set(MtcBuddyReasonKey, *failure);
            Mtc_SetLastReason(*failure);
        }
        Rsd_EnbLeaveNtfn(failure ? MtcBuddyQueryLoginPropertiesDidFailNotification
                                 : MtcBuddyQueryLoginPropertiesOkNotification,
                         _cookie, _info);
    }

    const uintptr_t _cookie;
    const std::string _uri;
    Json _info;
};

} // namespace

int Mtc_BuddyQueryLoginProperties(uintptr_t cookie, const std::string& userUri) {
    const auto user = Mtc_UserParseUri(userUri);
    if (!user)
        return mtc::refuse("Mtc.InvParm", "BuddyQueryLoginProperties invalid <%s>.", userUri.c_str());
    const std::shared_ptr agent = Arc_AcGetAgent(ArcUserEntry);
    if (!agent)
        return mtc::refuse("Mtc.InvState", "BuddyQueryLoginProperties no user entry agent.");
    mtcLog.info("BuddyQueryLoginProperties <%s>.", userUri.c_str());
    std::make_shared<BuddyQuery>(cookie, userUri)->find(agent, *user);
    return ZOS_OK;
}
