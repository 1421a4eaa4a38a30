#pragma once

#include "rtc/sessions/names/MtcCallNames.h"

#include <string>

// One-to-one calls (docs/calls.md). The call server starts and ends them; the app hears of them by the notifications of
// MtcCallNames.h. For an id that is no call's, these give an empty text and false.

/// The peer's URI without its type and realm.
std::string Mtc_CallGetPeerName(MTC_CALL_ID id);
/// The server's id of the call, in decimal.
std::string Mtc_CallGetCallId(MTC_CALL_ID id);
bool Mtc_CallHasVideo(MTC_CALL_ID id);
