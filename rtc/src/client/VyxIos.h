#pragma once

#include "rtc/src/client/base/VyxTypes.h"

inline constexpr std::string_view VyxNewsNotification = "VyxNewsNotification";
inline constexpr std::string_view VyxReplyNotification = "VyxReplyNotification";

/// The event callback of a host that gives none. It posts each event, read as JSON, to the process's notification
/// centre, on the main thread and in order.
void VyxIosEventCallback(bool isReply, VyxEvent type, std::string_view json);
