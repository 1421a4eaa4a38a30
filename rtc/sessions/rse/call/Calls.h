#pragma once

#include "rtc/external/src/Client/Client.h"
#include "rtc/sessions/rse/call/CallHost.h"
#include "rtc/sessions/rse/call/CallSessions.h"
#include "rtc/src/zos/Event.h"
#include "rtc/src/zos/OwnedTimer.h"

#include <list>

namespace rtc::rse {

/// The call enabler: it makes a call for each invitation and referral, and finds the call that a request of the server
/// or an event of the engines is for. It lives on the main thread.
class Calls : public std::enable_shared_from_this<Calls> {
public:
    explicit Calls(CallHost host) : _host(std::move(host)) {}
    /// Releases every call, without a notification.
    ~Calls();

    /// Serves "CallClientEx" from now on. False when the client doesn't take that server.
    bool listen();

    CallSessions& sessions() { return _sessions; }

    void onInvited(long long callId, const std::string& peer, const Common::StrStrMap& props);
    void onRefer(long long callId, const std::string& peer, const Common::StrStrMap& props);
    /// By our own id, which is the request's cookie, or else by the server's. Null when there is no such call.
    RseEx* find(MTC_CALL_ID cookie, long long callId);
    /// Runs `work` on the main thread after that time, unless the enabler has stopped by then.
    void defer(std::chrono::milliseconds delay, std::function<void()> work);

private:
    /// Releases the call at the server, and gives null, when there can be no record of it.
    RseEx* create(const char* step, long long callId, const std::string& peer);
    template <class Event>
    void passOn(const char* step, const char* medium, const Event& event);

    const CallHost _host;
    CallSessions _sessions;
    /// Empty unless our server is registered.
    Common::Handle<Client::Client> _client;
    ZOS_SUBSCRIPTION _voiceEvents;
    ZOS_SUBSCRIPTION _videoEvents;
    std::list<OwnedTimer> _deferred;
};

} // namespace rtc::rse
