#include "Common/ObjectId.h"
#include "peers/cloud/services/Services.h"

using namespace Common;

namespace peers {
namespace {

/// The client's reply is complete, and a server can only append to a new one. The empty reason that the framework then
/// adds behind the client's is never read.
void answerWith(const Call& call, int result, const Stream& reply) {
    const Handle<OputStream> copy = OputStream::create();
    for (const char byte : reply.view().substr(reply.empty() ? 0 : 1))
        copy->write(static_cast<unsigned char>(byte));
    call->cmdResult(result, copy);
}

class Session final : public CloudService<Account::ClientSessionServer> {
public:
    using CloudService::CloudService;

    /// A request stays in the queue until it is answered.
    bool recvRequests(const Call& call, const long long& from, const int& maxCount, Account::RequestMap& requests,
                      long long& position) override {
        const CloudSession& session = own(call).session;
        const int first = from >> 32 == session.generation ? int(from) : 0;
        for (auto next = session.requests.lower_bound(first);
             next != session.requests.end() && std::ssize(requests) < maxCount; ++next)
            requests[next->first] = next->second.request;
        position = session.requestPosition();
        return true;
    }

    bool sendReply(const Call& call, const int& number, const int& result, const Stream& reply,
                   long long& position) override {
        CloudSession& session = own(call).session;
        if (const auto answered = session.requests.extract(number))
            answerWith(answered.mapped().origin, result, reply);
        position = session.requestPosition();
        return true;
    }

    bool readOfflineMessages(const Call& call, const long long& from, const int& maxCount, LongStreamMap& messages,
                             long long& last) override {
        const std::vector<Stream>& stored = own(call).account.offlineMessages;
        last = std::ssize(stored) - 1;
        for (long long next = std::max(from, 0LL); next <= last && std::ssize(messages) < maxCount; ++next)
            messages[next] = stored[std::size_t(next)];
        return true;
    }

    bool setProps(const Call& call, const StrStrMap& properties) override {
        own(call).session.properties = properties;
        return true;
    }

private:
    /// The caller's login, which must be the one that it addresses.
    CloudState::Login own(const Call& call) const {
        const CloudState::Login login = state().loginOf(call);
        const ObjectId id(paramOf(call, "id"));
        if (id.categories != StrVec{"#Session", login.account.userId} || id.identity != login.session.id)
            throw Exception("session-error");
        return login;
    }
};

class Relay final : public RequestReceiver {
public:
    explicit Relay(const Handle<CloudState>& state) : _state(state) {}

    void request(const Call& call, const String& command, const Stream& params) override {
        StrStrMap callParams;
        call->getParams()->getParams(callParams);
        const ObjectId id(callParams["id"]);
        callParams["id"] = id.identity;

        const std::lock_guard lock(_state->mutex);
        CloudAccount* account = id.categories.empty() ? nullptr : _state->findUser(id.categories.front());
        if (!account || account->sessions.empty())
            throw Exception("session-error");
        account->sessions.back().relay({command, params, std::move(callParams)}, call);
    }

private:
    const Handle<CloudState> _state;
};

} // namespace

Server makeClientSession(const Handle<CloudState>& state) {
    return makeHandle<Session>(state);
}

Handle<RequestReceiver> makeRelay(const Handle<CloudState>& state) {
    return makeHandle<Relay>(state);
}

} // namespace peers
