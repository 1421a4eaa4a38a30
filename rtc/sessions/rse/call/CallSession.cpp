#include "rtc/sessions/rse/call/CallSession.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/src/zos/Time.h"

#include <utility>

namespace rtc::rse {

CallSession::CallSession(MTC_CALL_ID ownId)
    : id(ownId), createdAt(Zos_Time()), name("QivCall" + std::to_string(reinterpret_cast<uintptr_t>(this))) {}

void CallSession::notify(const char* notification, Json::Object values) const {
    values.insert(values.begin(), {MtcCallIdKey, id});
    if (Rsd_EnbLeaveNtfnM(notification, 0, Json::object(std::move(values))) != ZOS_OK)
        rseLog.error("sess<%u> leave notifcation %s.", id, notification);
}

void CallSession::notifyEnd(int status, const std::optional<std::string>& description) {
    if (std::exchange(isReplacePending, false))
        notify(MtcCallReplaceFailedNotification);
    Json::Object values{{MtcCallStatusCodeKey, status}};
    if (description && !isReleasedLocally)
        values.emplace_back(MtcCallDescriptionKey, *description);
    notify(isReleasedLocally ? MtcCallDidTermNotification : MtcCallTermedNotification, std::move(values));
}

void CallSession::notifyAlert(MTC_CALL_ALERT type) {
    if (std::exchange(isReplacePending, false))
        notify(MtcCallReplaceOkNotification);
    else
        notify(MtcCallAlertedNotification, {{MtcCallAlertTypeKey, int(type)}});
}

bool CallSession::setService(CallService service, bool on, const char* whenSet, const char* whenCleared) {
    if (has(service) == on)
        return false;
    services[size_t(service)] = on;
    const char* notification = on ? whenSet : whenCleared;
    if (notification)
        notify(notification);
    return notification != nullptr;
}

} // namespace rtc::rse
