#pragma once

#include "Common/Application.h"
#include "Common/Log.h"
#include "Common/ObjectAgent.h"
#include "rtc/external/src/Client/Client.h"

#include <functional>
#include <mutex>
#include <vector>

namespace Client {

using Common::Handle, Common::IputStream, Common::ObjectAgent, Common::Stream, Common::String, Common::StrStrMap;

/// What the parts of a client share. One lock guards all of them: their functions are called with it held, and leave
/// whatever runs foreign code (sending a call, answering one, telling a listener) to `afterUnlock`.
class ClientCore : public Common::AgentListener {
public:
    /// Holds the client's lock, which is not recursive. Its destructor unlocks and then runs the deferred actions in
    /// order.
    class Lock {
    public:
        explicit Lock(ClientCore& core) : _core(core) { _core._mutex.lock(); }
        ~Lock();
        Lock(const Lock&) = delete;
        Lock& operator=(const Lock&) = delete;

    private:
        ClientCore& _core;
    };

    /// Defers `action` until the lock is released. What it captures is destroyed outside the lock too.
    void afterUnlock(std::function<void()> action) { _actions.push_back(std::move(action)); }
    /// Leaves a call of the listener, if there is one, to `afterUnlock`.
    void tellListener(std::function<void(ClientListener&)> tell);
    /// Empties `connection`, and releases what it held after the lock.
    void release(Handle<Common::Connection>& connection);

    /// An agent for the access entry or a router, with a short time-out and connections of its own. Empty for an
    /// invalid id.
    Handle<ObjectAgent> createDirectAgent(const String& objectId) const;

    /// Does now what the next tick would.
    virtual void checkStatus() = 0;
    virtual bool isConnected() const = 0;
    /// The client logs in again when that is due.
    virtual void dropLogin() = 0;

    /// Both are empty once the client has ended.
    Handle<Common::Application> application;
    Handle<ClientListener> listener;
    bool background = false;

protected:
    ClientCore(const Handle<Common::Application>& application, const Handle<ClientListener>& listener)
        : application(application), listener(listener) {}

private:
    std::mutex _mutex;
    std::vector<std::function<void()>> _actions;
};

inline constexpr int DirectCallTimeout = 12; ///< in seconds, as the next
inline constexpr int NetworkErrorRetry = 3;

inline void logDebug(const String& text) {
    Common::log(Common::LogDebug, "Client", text);
}
inline void logWarning(const String& text) {
    Common::log(Common::LogWarning, "Client", text);
}
inline void logError(const String& text) {
    Common::log(Common::LogError, "Client", text);
}

} // namespace Client
