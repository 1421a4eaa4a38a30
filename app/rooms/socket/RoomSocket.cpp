#include "app/rooms/socket/RoomSocket.h"

#include "app/base/Mapper.h"
#include "app/rooms/FirstWithin.h"
#include "app/rooms/model/RoomErrors.h"

namespace mirovo {

namespace {

constexpr auto EchoTimeout = 10s;

} // namespace

RoomSocket::RoomSocket(XKSocketManager& manager, QString roomId, QString userId)
    : _manager(manager), _roomId(std::move(roomId)), _userId(std::move(userId)),
      _listening(manager.operationSignal().listen([this](const QJsonObject& object) { receive(object); })) {}

Signal<QJsonArray> RoomSocket::loginSocket() {
    _loginNumber = _manager.sendLogin({{"type", "login"}, {"room_id", _roomId}, {"client_name", _userId}});
    return firstWithin<QJsonArray>(EchoTimeout, _clientLists, roomError::NoLoginEcho);
}

void RoomSocket::logoutSocket() {
    if (isLoggedIn())
        _manager.cutoffSocket();
}

Signal<Ref<RoomMessage>> RoomSocket::sayTo(const QString& socketId, RoomAction action, qint64 content) {
    if (!isLoggedIn())
        return Signal<Ref<RoomMessage>>::empty();
    _manager.sendOperation({{"type", "say"},
                            {"room_id", _roomId},
                            {"to_client_id", socketId},
                            {"content", QJsonObject{{"action", int(action)}, {"content", content}}}});
    // The socket id is read when the echo comes, since the message may go out on a new connection.
    const auto isEcho = [action, ownId = _socketId](const Ref<RoomMessage>& message) {
        return message->action() == action && message->fromSocketId == *ownId;
    };
    return firstWithin(EchoTimeout, _messages.filter(isEcho), roomError::NoSayEcho);
}

void RoomSocket::receive(const QJsonObject& object) {
    if (!isLoggedIn())
        return;
    // Only the echo of a login has the list, so the same user's login on another phone doesn't pass for it.
    const std::optional<QJsonArray> clients = listOf(object["client_list"]);
    if (object["type"] == "login" && textOf(object["client_name"]) == _userId && clients) {
        *_socketId = textOf(object["client_id"]);
        return _clientLists.send(*clients);
    }
    if (const Ref<RoomMessage> message = mapModel<RoomMessage>(object).valueOr(nullptr))
        _messages.send(message);
}

} // namespace mirovo
