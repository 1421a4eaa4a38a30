#pragma once

#include "rtc/src/client/room/RoomRequests.h"
#include "rtc/src/client/room/media/RoomMedia.h"

namespace vyx {

/// Applies what the server tells a joined room unasked, and passes it on to the caller.
class RoomMessages {
public:
    RoomMessages(RoomState& state, RoomRequests& requests, RoomMedia& media)
        : _state(state), _requests(requests), _media(media) {}

    void onMessage(const JsonValue& message);

private:
    void onJoin(const JsonValue& actors);
    void onActor(const JsonValue& actors);
    void onLeave(const JsonValue& actors);
    void onChat(const JsonValue& texts);
    void onRoom(const JsonValue& attributes);
    void onFocus(const JsonValue& tags);
    /// Gives the actor if the caller is to hear of it.
    ActorList::ActorPtr updateActor(const std::string& id, const JsonValue& value, const char* messageWord);

    RoomState& _state;
    RoomRequests& _requests;
    RoomMedia& _media;
};

} // namespace vyx
