#pragma once

#include "rtc/external/src/Client/core/CallSlot.h"
#include "rtc/external/src/Client/core/Timing.h"

#include <optional>

namespace Client {

/// Asks the access entry for the domain, the configuration and the routers, until it has them.
class Provisioning {
public:
    /// Throws when `accessEntry` is no object id.
    Provisioning(ClientCore& core, const String& accessEntry, const String& appKey);

    const String& domain() const { return _domain; }
    String config(const String& name) const;
    const Common::StrVec& routers() const { return _routers; }
    Handle<ObjectAgent> userEntryAgent() const;

    void check();
    /// An outcome that has not been reported yet.
    std::optional<Reason> takeOutcome();

    void renew();
    /// No router has answered: the list may be out of date.
    void renewIfStale(unsigned sinceSignOfLife);
    /// Ends the wait unless the entry has refused; false when there is nothing to hurry.
    bool hurry();
    void resetBackgroundPace() { _backgroundAttempt = Stopwatch::due(); }
    void cancel() { _call.cancel(); }

private:
    void onReply(int result, const Handle<IputStream>& reply);
    void fail(const String& reason);
    String describe() const;

    ClientCore& _core;
    const Handle<ObjectAgent> _entry;
    const String _appKey;

    CallSlot _call{_core};
    Backoff _retry;
    Stopwatch _backgroundAttempt = Stopwatch::due();
    bool _needed = true;
    bool _unreported = false;
    Reason _outcome = ReasonNone;

    String _domain;
    StrStrMap _configs;
    Common::StrVec _routers;
};

} // namespace Client
