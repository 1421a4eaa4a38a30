#pragma once

#include "rtc/sessions/names/MtcConfNames.h"

#include <string_view>

/// For the reason text of a call to the room service that has failed.
MTC_CONF_REASON Rse_ConfReasonFromError(std::string_view reasonText);

namespace rtc::rse {

/// For the "VyxError" with which a request to the room has failed.
MTC_CONF_REASON reasonOfRoomError(int64_t error);
/// For the "VyxError" with which we are out of a room; MTC_CONF_REASON_LEFT for all that doesn't end a conference.
MTC_CONF_REASON reasonOfLeaving(int64_t error);

} // namespace rtc::rse
