#pragma once

#include "rtc/external/src/Client/core/AccountSession.h"
#include "rtc/external/src/Client/core/Timing.h"

namespace Client {

/// The calls that were refused because the cloud doesn't know their token any more, and so were not carried out. They
/// wait for a login, and are made again with its token.
class RefusedCalls {
public:
    RefusedCalls(ClientCore& core, const AccountSession& session) : _core(core), _session(session) {}

    void keep(const Handle<ObjectAgent>& agent, const Handle<Common::FailedCall>& call) {
        _waiting.push_back({agent, call, {}});
    }
    /// Ends those whose agent isn't in use any more, such as that of an earlier session.
    void repeat();
    /// Ends those that have waited too long.
    void expire();
    void giveUp() { endAfter(0); }

private:
    struct Waiting {
        Handle<ObjectAgent> agent;
        Handle<Common::FailedCall> call;
        Stopwatch age;
    };

    void endAfter(unsigned wait);

    ClientCore& _core;
    const AccountSession& _session;
    std::vector<Waiting> _waiting; ///< the oldest first
};

} // namespace Client
