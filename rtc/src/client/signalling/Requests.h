#pragma once

#include "rtc/src/client/base/VyxTypes.h"
#include "rtc/src/client/signalling/Records.h"

// The texts that go to the room server. Ids and tags are escaped here; nicks, titles and chat texts come escaped.
namespace vyx {

/// Of the room a plain join sends the password and the keys, a create the title and the mode as well.
std::string writeJoinRequest(const std::string& actorId, bool isCreate, const RoomInfo& room, const ActorInfo& actor,
                             const JoinMedia& media);
std::string writeLeaveRequest();
std::string writeHeartRequest();
std::string writeKickRequest(bool inverse, const VyxActorIds& actorIds);
/// These two take the members of `attributes` that they know and that are scalars.
std::string writeActorRequest(bool inverse, const VyxActorIds& actorIds, const JsonValue& attributes);
std::string writeRoomRequest(const JsonValue& attributes);
std::string writeChatRequest(bool inverse, const VyxActorIds& actorIds, const std::string& text);
std::string writeSubRequest(const std::vector<VyxSubscription>& subscriptions);
std::string writeUnsubRequest(const VyxActorIds& actorIds);

/// An object whose roles and states, and the masks that go with them, are scalars.
bool areActorAttributes(const JsonValue& attributes);
/// Takes "VyxVideoQualityGrade" and "VyxVideoAspect" from the caller's text.
void readCreateParams(std::string_view text, JoinMedia& media);

/// For URIs, passwords and room ids: ASCII without white space, quotes, slashes and backslashes.
bool isToken(std::string_view text);
/// Well-formed, and free of the code points that are no characters.
bool isUtf8(std::string_view text);

} // namespace vyx
