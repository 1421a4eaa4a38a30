#include "rtc/sessions/rse/call/CallSessions.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/src/zos/Time.h"

namespace rtc::rse {
namespace {

constexpr int64_t KeptSeconds = 180;

} // namespace

CallSession& CallSessions::create(long long callId) {
    reap();
    const MTC_CALL_ID id = _nextId++;
    rseLog.info("sess<%u> for conn<%lld>.", id, callId);
    return _sessions.try_emplace(id, id).first->second;
}

void CallSessions::remove(MTC_CALL_ID id) {
    rseLog.info("put sess<%u>.", id);
    _sessions.erase(id);
}

CallSession* CallSessions::find(MTC_CALL_ID id) {
    const auto found = _sessions.find(id);
    return found == _sessions.end() ? nullptr : &found->second;
}

RseEx* CallSessions::findCall(const std::function<bool(RseEx&)>& matches) {
    for (auto& [id, session] : _sessions) {
        if (session.call && matches(*session.call))
            return session.call.get();
    }
    return nullptr;
}

void CallSessions::reap() {
    while (!_sessions.empty()) {
        const CallSession& oldest = _sessions.begin()->second;
        if (oldest.call || oldest.state < CallState::Terminated || Zos_Time() < oldest.createdAt + KeptSeconds)
            return;
        remove(oldest.id);
    }
}

} // namespace rtc::rse
