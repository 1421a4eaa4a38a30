#include "rtc/external/src/AccessRouter/AccessRouter.h"
#include "Common/Util.h"
#include "peers/cloud/services/Services.h"
#include "rtc/external/src/Client/ClientServers.h"

#include <deque>

using namespace Common;

namespace peers {
namespace {

constexpr std::size_t OpenChallengeLimit = 1000;

class Router final : public CloudService<AccessRouter::AccessRouterServer> {
public:
    Router(const Handle<CloudState>& state, const String& ownId) : CloudService(state), _ownId(ownId) {}

    bool allocRandom(const Call&, String& random) override {
        if (_challenges.size() == OpenChallengeLimit)
            _challenges.pop_front();
        random = _challenges.emplace_back(makeSecret());
        return true;
    }

    bool login1(const Call& call, const String& accountId, const String& sessionId, const String& proof,
                const StrStrMap& properties, String& userId, String& token, String& sessionRouter,
                long long& requestPosition) override {
        CloudAccount& account = authenticate(accountId, proof, properties);
        CloudSession& session = claim(account, sessionId, properties);
        session.accountId = accountId;
        session.properties = properties;
        token = session.token = makeSecret();
        userId = account.userId;
        sessionRouter = _ownId;
        requestPosition = attach({account, session}, call);
        return true;
    }

    bool login2(const Call& call, const String& token, long long& requestPosition) override {
        requestPosition = attach(state().loginOf(token), call);
        return true;
    }

    bool logout(const Call& call) override {
        const CloudState::Login login = state().loginOf(call);
        login.account.endSession(login.session.id);
        return true;
    }

    bool keepAlive(const Call& call) override {
        state().loginOf(call);
        return true;
    }

private:
    /// A challenge is good for one login. It isn't tied to a connection, which may change from UDP to TCP meanwhile.
    CloudAccount& authenticate(const String& accountId, const String& proof, const StrStrMap& properties) {
        if (!state().isOfThisDomain(accountId) || valueOf(properties, "__domain") != DomainId ||
            valueOf(properties, "__app") != AppId)
            throw Exception("domain-error");
        CloudAccount* account = state().findAccount(accountId);
        if (!account)
            throw Exception("account-error");
        for (const String& password : state().passwordsOf(*account)) {
            const auto isProved = [&](const String& challenge) { return md5Hex(challenge + password) == proof; };
            if (std::erase_if(_challenges, isProved) != 0)
                return *account;
        }
        throw Exception("pwd-error");
    }

    /// A session has one client. Another takes it over, unless it asks not to while the first is online.
    CloudSession& claim(CloudAccount& account, const String& sessionId, const StrStrMap& properties) {
        const String clientId = valueOf(properties, "__client");
        if (CloudSession* session = account.findSession(sessionId)) {
            if (session->clientId == clientId)
                return *session;
            if (const Client::ClientAgent holder = session->clientAgent()) {
                if (valueOf(properties, "ForceFlag") == "0")
                    throw Exception("another-device-logined");
                holder.disconnect_begin(nullptr, clientId);
            }
            account.endSession(sessionId);
        }
        return account.sessions.emplace_back(CloudSession{sessionId, clientId, state().nextGeneration()});
    }

    static long long attach(CloudState::Login login, const Call& call) {
        login.session.connection = call->getConnection();
        login.account.announceOfflineMessages(login.session);
        return login.session.requestPosition();
    }

    const String _ownId;
    std::deque<String> _challenges;
};

} // namespace

Server makeAccessRouter(const Handle<CloudState>& state, const String& ownId) {
    return makeHandle<Router>(state, ownId);
}

} // namespace peers
