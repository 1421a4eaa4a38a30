#pragma once

#include "rtc/src/client/base/VyxTypes.h"
#include "rtc/src/client/signalling/Records.h"

// The texts that go to the client's caller. Every text in them is escaped once, whether it came escaped or not.
namespace vyx {

/// Writes an object whose members stay in the order in which they are added.
class EventObject {
public:
    /// `json` is the member's value as it is to be written.
    EventObject& add(std::string_view key, std::string_view json);
    EventObject& addNumber(std::string_view key, int value) { return add(key, std::to_string(value)); }
    EventObject& addText(std::string_view key, std::string_view text);

    bool empty() const { return _members.empty(); }
    /// With its braces.
    std::string write() const { return '{' + _members + '}'; }
    /// As the body of an event: `"key":{...}`.
    std::string writeAs(const std::string& key) const { return '"' + key + "\":" + write(); }

private:
    std::string _members;
};

/// `body` is the further members, with or without braces around them.
std::string writeEvent(VyxEvent type, std::string_view roomId, std::string_view body);
std::string writeErrorEvent(std::string_view roomId, VyxEvent failed, int code, std::string_view reason);

/// The bodies of the events Join and Room.
std::string writeJoinEvent(const RoomInfo& room, const ActorInfos& actors);
std::string writeRoomInfo(const RoomInfo& room);
/// An actor's attribute object.
std::string writeActorInfo(const ActorInfo& actor);

} // namespace vyx
