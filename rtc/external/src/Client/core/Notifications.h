#pragma once

#include "Common/ServerCall.h"
#include "rtc/external/src/Client/core/ClientCore.h"
#include "rtc/external/src/Client/core/Timing.h"

#include <map>

namespace Client {

/// The announcements of requests that carry a notification. Each is shown once, however often the cloud repeats it,
/// and the cloud's calls are answered when the application has dealt with it.
class Notifications {
public:
    explicit Notifications(ClientCore& core) : _core(core) {}

    /// True for a notification that is new.
    bool add(long long position, const Handle<Common::ServerCall>& call);
    void end(long long position);
    /// These two leave waiting calls unanswered.
    void expire();
    void clear() { _pending.clear(); }

private:
    struct Pending {
        Stopwatch age;
        bool done = false;
        std::vector<Handle<Common::ServerCall>> calls;
    };

    void answer(Pending& pending);

    ClientCore& _core;
    std::map<long long, Pending> _pending;
};

} // namespace Client
