#pragma once

#include <cstdint>
#include <optional>
#include <string>

/// Makes sure that the user has an account, and provisions the client first if need be. It ends in
/// MtcUeCreateOkNotification, or in MtcUeCreateDidFaillNotification, whose reason is MTC_UE_REASON_EXISTS for a name
/// that is registered. Without a name the cloud chooses one. A new account goes into the account database.
int Mtc_UeCreate(uintptr_t cookie, const std::optional<std::string>& userName, const std::string& password);
