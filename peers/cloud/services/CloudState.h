#pragma once

#include "Common/Application.h"
#include "Common/Time.h"
#include "peers/cloud/services/Caller.h"
#include "peers/cloud/services/Records.h"

#include <mutex>

namespace peers {

inline constexpr const char* DomainId = "100";
inline constexpr const char* AppId = "1";
inline constexpr const char* UserName = "username"; ///< the kind of identity that is meant when none is named

/// The accounts and their sessions. Whoever uses them holds `mutex`, also while sending to a client: none of those
/// calls has a listener or a completion that could come back for it.
struct CloudState final : Common::AppScheduler {
    struct Login {
        CloudAccount& account;
        CloudSession& session;
    };

    explicit CloudState(const String& domainName) : domain(domainName) {}

    /// Null when one of the identities is taken.
    CloudAccount* createAccount(const rtc::User::RelationVec& identities, const String& password);
    /// These give null for what doesn't exist.
    CloudAccount* findAccount(const rtc::User::Relation& identity);
    CloudAccount* findAccount(const String& account);
    CloudAccount* findUser(const String& userId);
    CloudSession* newestSession(const String& account);
    /// Those with which it may log in now.
    Common::StrVec passwordsOf(const CloudAccount& account) const;
    /// Whether the account names no domain, or this one.
    bool isOfThisDomain(const String& account) const;

    /// These throw "token-error" when there is no such login, or no longer. `identify` takes the lock itself.
    Login loginOf(const String& token);
    Login loginOf(const Call& call) { return loginOf(paramOf(call, "token")); }
    Caller identify(const String& token);

    template <class Visit>
    void forEachSession(Visit visit) {
        for (auto& [userId, account] : _accounts)
            std::for_each(account.sessions.begin(), account.sessions.end(), visit);
    }
    int nextGeneration() { return ++_generation; }

    /// `adapter` is the name of the one that has the relay.
    void setRelay(const Handle<Common::Application>& application, const String& adapter);
    Handle<Common::ObjectAgent> relayAgent(const CloudAccount& account, const String& identity) const;
    void pushMessage(const CloudAccount& account, const String& name, const StrStrMap& params,
                     const Common::Stream& data) const;

    const String domain;
    /// These two are set before the cloud listens; see Cloud::Options.
    std::function<Common::StrVec(const String& userName)> knownUsers;
    bool authorisesByCode = false;
    std::mutex mutex;
    bool checkingAlive = true;

private:
    void onSchd() override;
    void onDeactivate() override;
    CloudAccount& addAccount(const rtc::User::RelationVec& identities, const String& password);
    Common::StrVec knownPasswords(const rtc::User::Relation& identity) const;

    std::map<String, CloudAccount> _accounts; ///< by user id
    int _generation = 0;
    unsigned _checkTicks = Common::getCurTicks();
    Handle<Common::Application> _application;
    String _relayAdapter;
};

/// Thirty-two hexadecimal digits that nobody can guess.
String makeSecret();

} // namespace peers
