#pragma once

#include "rtc/src/client/base/VyxTypes.h"
#include "rtc/src/client/signalling/Records.h"
#include "rtc/src/utils/MediaProfile.h"

// What comes from the room server. A member that is missing, of the wrong kind or out of range changes nothing.
namespace vyx {

/// The request that a reply says it answers; None for a word that isn't known, "kick" among them.
VyxEvent readReplyType(const JsonValue& reply);
/// VyxOk for a word that has no code.
VyxError reasonToError(std::string_view word);

/// Gives why the reply is incomplete, or nothing when it is fine. What was read until then stays.
std::optional<std::string> readJoinReply(const JsonValue& reply, RoomInfo& room, ActorInfos& actors,
                                         MediaProfile& profile);
/// Both are false when the value is no object. Only the join reply gives a room's mode.
bool readRoomInfo(const JsonValue& value, RoomInfo& room);
bool readActorInfo(const JsonValue& value, ActorInfo& actor);

} // namespace vyx
