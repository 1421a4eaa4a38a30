#pragma once

#include "Common/CallParams.h"
#include "Common/Handle.h"
#include "Common/IputStream.h"
#include "Common/OputStream.h"
#include "Common/Result.h"
#include "Common/VerList.h"

namespace Common {

class Connection;
class ObjectAgent;

/// A call that has failed, and whose caller doesn't know yet. Whoever keeps it ends the wait by one of these, once.
class FailedCall : public virtual Shared {
public:
    virtual String reason() const = 0;
    /// Makes it anew, with the parameters that the agent has by now. What comes of that is the result.
    virtual void repeat() = 0;
    /// Gives the caller the failure.
    virtual void conclude() = 0;
};

/// Watches an agent's calls. It is told on whichever thread places a call, often the caller's own inside the call, and
/// must not wait for another call of that agent.
class AgentListener : public virtual Shared {
public:
    virtual void onSendRequest(const Handle<ObjectAgent>& agent, const String& command) = 0;
    virtual void onChangeConnection(const Handle<ObjectAgent>& agent, const Handle<Connection>& connection) = 0;
    /// True keeps the call, which is offered once. This may be the poll thread, so leave whatever follows to another.
    virtual bool onFailure(const Handle<ObjectAgent>&, const Handle<FailedCall>&) { return false; }
};

/// Stands for one remote object and carries encoded calls to it; the typed agents (Common/Interface.h) sit on top.
/// Any thread may use it. A setting holds for the calls made after it.
class ObjectAgent : public virtual Shared {
public:
    /// The connection that it is bound to, else the one that the last call used.
    virtual Handle<Connection> getConnection() = 0;

    /// At least 6 seconds, or 0: try no second endpoint, and wait as briefly as can be.
    virtual void setTimeout(int seconds) = 0;
    /// For this long (at most 60 seconds) after its start, or after a change of network, a call that finds no
    /// connection starts again instead of failing.
    virtual void setNetworkErrorRetry(int seconds) = 0;
    /// Whether the endpoints are chosen among at random (the default), or tried in order.
    virtual void setRqstRandom(bool random) = 0;
    virtual void setUrgent(bool urgent) = 0;
    /// Whether connections are shared with other agents (the default).
    virtual void setConnCache(bool shared) = 0;
    /// Calls under way fail at their next attempt, and new ones are not sent for an hour.
    virtual void cancelRqsts() = 0;
    /// Sends the calls over the router's connections. Only for an id without endpoints; true when one is now set.
    virtual bool setRouter(const Handle<ObjectAgent>& router) = 0;
    /// Sent with every call, unless the call's own parameters have the same key.
    virtual void setParams(const Handle<CallParams>& params) = 0;
    virtual void setAgentListener(const Handle<AgentListener>& listener) = 0;

    /// The tick of the last call.
    virtual unsigned getLastTicks() = 0;
    /// A new list of the versions that the server has said it serves; empty while it has said nothing.
    virtual Handle<VerList> getVerList(const String& command) = 0;

    /// Waits for the result and throws when that is a failure. It would wait for ever on the poll thread or one of the
    /// application's schedule threads, which the call itself needs.
    virtual int callSync(const String& command, const Handle<OputStream>& request, Handle<IputStream>& reply,
                         const Handle<CallParams>& params) = 0;
    virtual void callAsync(const Handle<AgentAsync>& async, const String& command, const Handle<OputStream>& request,
                           const Handle<CallParams>& params, const Handle<Shared>& userData) = 0;
};

} // namespace Common
