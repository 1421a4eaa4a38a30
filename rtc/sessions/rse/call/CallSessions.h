#pragma once

#include "rtc/sessions/rse/call/CallSession.h"

#include <functional>
#include <map>

namespace rtc::rse {

/// The sessions of all calls, and of those that have ended lately.
class CallSessions {
public:
    /// First forgets the oldest sessions, up to one that has not ended or is less than three minutes old.
    CallSession& create(long long callId);
    void remove(MTC_CALL_ID id);

    /// These give null when there is none.
    CallSession* find(MTC_CALL_ID id);
    RseEx* findCall(const std::function<bool(RseEx&)>& matches);

private:
    void reap();

    /// Ids rise, so the oldest comes first.
    std::map<MTC_CALL_ID, CallSession> _sessions;
    MTC_CALL_ID _nextId = 0x1000000;
};

} // namespace rtc::rse
