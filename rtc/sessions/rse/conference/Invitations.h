#pragma once

#include "Common/Containers.h"

// An invitation, its refusal and its withdrawal travel through the room service as a notice: the conference's
// properties, its password included, with these two added.
namespace rtc::rse {

/// "invite", "decline" or "cancel"
inline constexpr char NoticeKindKey[] = "notify";
inline constexpr char NoticeSenderKey[] = "fromuri";

/// Posts the notification for another user's notice. Who sent it is the sender's own claim.
void onNotice(const Common::StrStrMap& notice, const Common::Stream& data);

} // namespace rtc::rse
