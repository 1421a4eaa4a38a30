#pragma once

#include "rtc/sessions/names/UserUri.h"

/// "[type:id@realm]", with the realm of the user who is logged in. `type` is a MTC_USER_ID_TYPE. None without a realm,
/// and for an id that doesn't fit the type.
std::optional<std::string> Mtc_UserFormUri(int type, std::string_view id);

/// Why the last function of the client API that tells refused, such as "Mtc.InvState". Any thread may call these.
int Mtc_SetLastReason(std::string reason);
std::string Mtc_GetLastReason();
