#include "rtc/src/client/signalling/Events.h"

namespace vyx {
namespace {

std::string quoted(std::string_view text) {
    return '"' + JsonValue::escapeOnce(text) + '"';
}

} // namespace

EventObject& EventObject::add(std::string_view key, std::string_view json) {
    _members.append(empty() ? "" : ",").append(quoted(key)).append(":").append(json);
    return *this;
}

EventObject& EventObject::addText(std::string_view key, std::string_view text) {
    return add(key, quoted(text));
}

std::string writeEvent(VyxEvent type, std::string_view roomId, std::string_view body) {
    std::string text = R"({"VyxEvent":)" + std::to_string(int(type));
    if (!roomId.empty())
        text += R"(,"VyxRoomId":)" + quoted(roomId);
    if (body.starts_with('{') && body.ends_with('}'))
        body = body.substr(1, body.size() - 2);
    if (!body.empty())
        text.append(",").append(body);
    return text + '}';
}

std::string writeErrorEvent(std::string_view roomId, VyxEvent failed, int code, std::string_view reason) {
    return EventObject()
        .addNumber("VyxError", code)
        .addNumber("VyxErrorEvt", int(failed))
        .addNumber("VyxEvent", int(VyxEvent::Error))
        .addText("VyxReason", reason)
        .addText("VyxRoomId", roomId)
        .write();
}

std::string writeJoinEvent(const RoomInfo& room, const ActorInfos& actors) {
    EventObject listed;
    for (const auto& [id, actor] : actors)
        listed.add(id, writeActorInfo(actor));
    return writeRoomInfo(room) + ',' + listed.writeAs("VyxActor");
}

std::string writeRoomInfo(const RoomInfo& room) {
    return EventObject()
        .addNumber("VyxRoomMode", room.mode)
        .addText("VyxRoomTitle", room.title)
        .addText("VyxRoomPassword", room.password)
        .addText("VyxRoomScreen", room.screen)
        .addText("VyxRoomData", room.data)
        .writeAs("VyxRoom");
}

std::string writeActorInfo(const ActorInfo& actor) {
    return EventObject()
        .addText("VyxActorNick", actor.nick)
        .addNumber("VyxActorRoles", int(actor.roles))
        .addNumber("VyxActorStates", int(actor.states))
        .write();
}

} // namespace vyx
