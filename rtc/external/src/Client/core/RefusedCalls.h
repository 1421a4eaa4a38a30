#pragma once

#include "rtc/external/src/Client/core/ClientCore.h"
#include "rtc/external/src/Client/core/Timing.h"

namespace Client {

/// The calls that were refused because the cloud doesn't know their token any more, and so were not carried out. They
/// wait for a login, and are made again with its token.
class RefusedCalls {
public:
    explicit RefusedCalls(ClientCore& core) : _core(core) {}

    void keep(const Handle<Common::FailedCall>& call) { _waiting.emplace_back(call, Stopwatch()); }
    void repeat();
    /// Ends those that have waited too long.
    void expire();
    void giveUp() { endAfter(0); }

private:
    void endAfter(unsigned wait);

    ClientCore& _core;
    std::vector<std::pair<Handle<Common::FailedCall>, Stopwatch>> _waiting; ///< the oldest first
};

} // namespace Client
