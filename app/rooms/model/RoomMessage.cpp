#include "app/rooms/model/RoomMessage.h"

#include "app/base/Mapper.h"

namespace mirovo {

Fields RoomMessage::fields() const {
    static constexpr Field Table[] = {
        required<&RoomMessage::type>("type"),
        field<&RoomMessage::time>("time"),
        field<&RoomMessage::fromSocketId>("from_client_id"),
        field<&RoomMessage::fromSocketName>("from_client_name"),
        field<&RoomMessage::toSocketId>("to_client_id"),
        field<&RoomMessage::actionNumber>("content.action"),
        field<&RoomMessage::content>("content.content"),
    };
    return Table;
}

// A login names its sender with these keys.
void RoomMessage::didMap(const QJsonObject& json) {
    if (json.contains("client_id"))
        fromSocketId = textOf(json["client_id"]);
    if (json.contains("client_name"))
        fromSocketName = textOf(json["client_name"]);
}

bool RoomMessage::isHostAction() const {
    constexpr RoomAction GuestActions[] = {RoomAction::RequestSpeak, RoomAction::Speaking, RoomAction::EndSpeak};
    return type == "say" && std::ranges::find(GuestActions, action()) == std::end(GuestActions);
}

QString RoomMessage::description() const {
    return QString(R"({"type" = "%1", "from_user" = "%2", "to_user" = "%3", "action" = "%4", "content" = "%5", })")
        .arg(type, fromSocketId, toSocketId, QString::number(actionNumber.toInt()), content.toString());
}

} // namespace mirovo
