#pragma once

#include "rtc/mvc/MvcStatistics.h"
#include "rtc/mvd/MvdStatistics.h"
#include "rtc/sessions/names/MtcCallNames.h"

// One-to-one calls by their id (docs/calls.md). The call server starts and ends them. For the main thread.

// These answer until the call is freed, which is after the notification of its end.

bool Rse_ExExists(MTC_CALL_ID id);
/// What stands between the first colon and the last at sign of the peer's URI.
std::optional<std::string> Rse_ExGetPeerName(MTC_CALL_ID id);
/// The server's id of the call, in decimal.
std::optional<std::string> Rse_SessGetCallId(MTC_CALL_ID id);
bool Rse_SessHasVideo(MTC_CALL_ID id);
/// A call sends no picture until it is given a source.
int Rse_ExAttachCamera(MTC_CALL_ID id, const std::string& camera);

// These answer for at least three minutes from the call's beginning, also when it has been freed.

/// The render id of the received picture.
std::optional<std::string> Rse_SessGetName(MTC_CALL_ID id);
/// The reports are empty until the call, or that stream of it, has ended.
std::optional<MvcSessionReport> Rse_ConnGetAudioReport(MTC_CALL_ID id);
std::optional<MvdSessionReport> Rse_ConnGetVideoReport(MTC_CALL_ID id);
std::optional<std::string> Rse_SessGetArcReport(MTC_CALL_ID id);
/// "EpAddr" or "CpAddr"; see Arc_McGetSts.
std::optional<std::string> Rse_SessGetArcSts(MTC_CALL_ID id, std::string_view name);
