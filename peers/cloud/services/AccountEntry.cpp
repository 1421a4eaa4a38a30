#include "peers/cloud/services/Services.h"

using namespace Common;

namespace peers {
namespace {

enum SessionStatus { Online = 0, Away = 2 };

int statusOf(const CloudSession& session) {
    return session.isOnline() ? Online : Away;
}

StrStrMap publicPropertiesOf(const CloudSession& session) {
    return withPrefix(session.properties, "Public.");
}

class Entry final : public CloudService<Account::AccountEntryServer> {
public:
    using CloudService::CloudService;

    bool getAccountStatus(const Call&, const String& accountId, StrIntMap& statuses) override {
        for (const CloudSession& session : account(accountId).sessions)
            statuses[session.id] = statusOf(session);
        return true;
    }

    bool getSessionStatus(const Call&, const String& accountId, const String& sessionId, int& status) override {
        status = statusOf(session(accountId, sessionId));
        return true;
    }

    bool getAccountPubProps(const Call&, const String& accountId, Account::StrStrMapMap& properties) override {
        for (const CloudSession& session : account(accountId).sessions)
            properties[session.id] = publicPropertiesOf(session);
        return true;
    }

    bool getSessionPubProps(const Call&, const String& accountId, const String& sessionId,
                            StrStrMap& properties) override {
        properties = publicPropertiesOf(session(accountId, sessionId));
        return true;
    }

private:
    CloudAccount& account(const String& accountId) const {
        if (CloudAccount* found = state().findAccount(accountId))
            return *found;
        throw Exception("account-error");
    }

    const CloudSession& session(const String& accountId, const String& sessionId) const {
        if (const CloudSession* found = account(accountId).findSession(sessionId))
            return *found;
        throw Exception("session-error");
    }
};

} // namespace

Server makeAccountEntry(const Handle<CloudState>& state) {
    return makeHandle<Entry>(state);
}

} // namespace peers
