#pragma once

#include "rtc/sessions/names/MtcLoginNames.h"
#include "rtc/src/util/Json.h"

// What the callers of the user service share.

MTC_UE_REASON Mtc_UeGetReasonCode(std::string_view reasonText);

namespace rtc::mtc {

/// The parameters of a notification that has nothing but MtcUeReasonKey, or MtcCliStatusCodeKey.
Json reasonInfo(MTC_UE_REASON reason);
Json statusInfo(MTC_CLI_STATUS status);

/// After an `_end` has failed: logs "<step> failed <reason>.", keeps the reason as the last one, and gives its code
/// as `reasonInfo`.
Json failureOfCall(const char* step);

} // namespace rtc::mtc
