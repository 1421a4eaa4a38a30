#pragma once

#include "Common/Application.h"
#include "Common/ObjectAgent.h"

namespace Client {

/// Lives by a client's rhythm. The client holds no lock while it calls, and a call that is under way may still arrive
/// after `removeScheduler`.
class ClientScheduler : public virtual Common::Shared {
public:
    /// Every 50 ms.
    virtual void onSchd() = 0;
    /// Just after the client has closed all its connections.
    virtual void onNetworkChanged() = 0;
    virtual void onStatusChanged(int /*status*/, int& /*reason*/) {}
    /// The client has ended and lets go of its schedulers: whatever still depends on it must close.
    virtual void onClientShutdown() {}
};

/// What a media session needs of its client. Any thread may call, also after the client has ended.
class SessionHost : public virtual Common::Shared {
public:
    /// Empty once the client has ended.
    virtual Common::Handle<Common::Application> getApplication() = 0;

    /// Holds the scheduler until it is removed or the client ends.
    virtual void addScheduler(const Common::Handle<ClientScheduler>& scheduler) = 0;
    virtual void removeScheduler(const Common::Handle<ClientScheduler>& scheduler) = 0;

    /// An agent of its own that carries the client's credentials until it is removed; empty for an invalid id.
    virtual Common::Handle<Common::ObjectAgent> createAgent(const Common::String& objectId) = 0;
    virtual void removeAgent(const Common::Handle<Common::ObjectAgent>& agent) = 0;

    /// The way to the cloud was broken for a while, or is another one now: the login may have been lost without a sign,
    /// and a failed attempt to log in is worth another at once.
    virtual void checkLogin() = 0;
    /// Count the sessions that exist: while there is one, the client keeps its login alive even in the background.
    virtual void mediaIncRef() = 0;
    virtual void mediaDecRef() = 0;
};

} // namespace Client
