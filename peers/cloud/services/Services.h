#pragma once

#include "peers/cloud/services/CloudState.h"

// The cloud's own servers, one to a file. They refuse by throwing the reason.
namespace peers {

using Server = Handle<Common::ObjectServer>;

Server makeAccessEntry(const String& appKey, const String& domain, const StrStrMap& configs,
                       const Common::StrVec& routers);
/// `ownId` is how a client reaches it.
Server makeAccessRouter(const Handle<CloudState>& state, const String& ownId);
Server makeClientSession(const Handle<CloudState>& state);
Server makeAccountEntry(const Handle<CloudState>& state);
/// These two don't change an account's identities.
Server makeUserEntry(const Handle<CloudState>& state);
Server makeUser(const Handle<CloudState>& state);
Server makeGroup(const Handle<CloudState>& state);
Server makeMessage(const Handle<CloudState>& state);

/// The code that an app's own server would make of the account's nonce; empty for another nonce.
String issueAuthCode(CloudAccount& account, const String& nonce, std::chrono::seconds validity);

/// Takes the calls for "<user id>/<identity>" into the queue of that user's newest session.
Handle<Common::RequestReceiver> makeRelay(const Handle<CloudState>& state);

/// The base of a server that works on the state.
template <class Interface>
class CloudService : public Interface {
public:
    explicit CloudService(const Handle<CloudState>& state) : _state(state) {}

    /// Every operation runs under the state's lock.
    bool __ex(const Call& call, const String& command, const Handle<Common::IputStream>& params) override {
        const std::lock_guard lock(_state->mutex);
        return Interface::__ex(call, command, params);
    }

protected:
    CloudState& state() const { return *_state; }

private:
    const Handle<CloudState> _state;
};

} // namespace peers
