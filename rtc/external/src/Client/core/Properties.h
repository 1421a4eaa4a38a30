#pragma once

#include "rtc/external/src/Client/core/AccountSession.h"
#include "rtc/external/src/Client/core/CallSlot.h"
#include "rtc/external/src/Client/core/FailureCount.h"
#include "rtc/external/src/Client/core/Timing.h"

namespace Client {

/// The client's id and its properties, which it keeps in step with the cloud.
class Properties {
public:
    Properties(ClientCore& core, const AccountSession& session);

    void set(const String& name, const String& value);
    void set(const StrStrMap& properties);
    const String& clientId() const { return _clientId; }

    bool areChanged() const { return _changed; }
    /// Changed, or on their way.
    bool areUnpublished() const { return _changed || _call.isOutstanding(); }
    /// The properties for a login to carry, which publishes them.
    StrStrMap takeForLogin();
    /// Publishes them when that is due. Needs an open session.
    void check();

    void resetFailures() { _failures.reset(); }
    void cancel();
    /// Nothing is left to publish.
    void forget();

private:
    void store(const String& name, const String& value);
    void markChanged();
    void onReply(int result, const Handle<IputStream>& reply);

    ClientCore& _core;
    const AccountSession& _session;
    String _clientId;
    StrStrMap _values;
    bool _changed = false;
    CallSlot _call{_core};
    Stopwatch _lastCall = Stopwatch::due();
    FailureCount _failures{_core, "setPropsError"};
};

} // namespace Client
