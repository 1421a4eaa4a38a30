#include "rtc/sessions/rse/conference/ConfReasons.h"

#include "rtc/src/client/base/VyxTypes.h"
#include "rtc/src/toolbox/Text.h"

#include <algorithm>

MTC_CONF_REASON Rse_ConfReasonFromError(std::string_view reasonText) {
    constexpr std::pair<MTC_CONF_REASON, std::string_view> Texts[] = {
        {MTC_CONF_REASON_FAILED,
         "inner-error params-error version-error not-support-error random-error object-error device-error token-error "
         "conds-error version-lost version-invalid version-obsolete group-id-invalid"},
        {MTC_CONF_REASON_OFFLINE, "session-error another-device-logined connection-error terminated-error"},
        {MTC_CONF_REASON_TIMEOUT, "timeout-error"},
        {MTC_CONF_REASON_PASSWORD, "pwd-error"},
        {MTC_CONF_REASON_PERMISSION, "permission-denied"},
        {MTC_CONF_REASON_ACCOUNT, "db-error appkey-error domain-error account-error"},
    };
    for (const auto& [reason, texts] : Texts) {
        if (std::ranges::count(rtc::split(texts, ' '), reasonText))
            return reason;
    }
    return MTC_CONF_REASON_SERVER;
}

MTC_CONF_REASON rtc::rse::reasonOfRoomError(int64_t error) {
    constexpr std::pair<int, MTC_CONF_REASON> Reasons[] = {
        {VyxFailed, MTC_CONF_REASON_FAILED},     {VyxOffline, MTC_CONF_REASON_OFFLINE},
        {VyxNoRoom, MTC_CONF_REASON_NO_ROOM},    {-4, MTC_CONF_REASON_INVALID},
        {VyxTimeout, MTC_CONF_REASON_TIMEOUT},   {VyxWrongPassword, MTC_CONF_REASON_PASSWORD},
        {VyxKicked, MTC_CONF_REASON_KICKED},     {VyxNotPermitted, MTC_CONF_REASON_PERMISSION},
        {VyxMediaFailed, MTC_CONF_REASON_MEDIA}, {VyxFull, MTC_CONF_REASON_FULL},
        {VyxOver, MTC_CONF_REASON_OVER},
    };
    for (const auto& [code, reason] : Reasons) {
        if (code == error)
            return reason;
    }
    return MTC_CONF_REASON_OTHER;
}

MTC_CONF_REASON rtc::rse::reasonOfLeaving(int64_t error) {
    const bool endsConference = error == VyxKicked || error == VyxOver || error == VyxNoRoom || error == VyxOffline;
    return endsConference ? reasonOfRoomError(error) : MTC_CONF_REASON_LEFT;
}
