#pragma once

#include "rtc/src/notify/NotificationCenter.h"

namespace rtc::mtc {

struct InstantMessage {
    int64_t id = 0;
    /// The author's account id.
    std::string account;
    std::string type;
    std::string body;
};

/// What the app is told of a message; nothing for a type that we don't know. A kind of file that we don't know counts
/// as a plain file only when the message was pushed (`isOnline`).
std::optional<Notification> notificationOf(const InstantMessage& message, bool isOnline);

} // namespace rtc::mtc
