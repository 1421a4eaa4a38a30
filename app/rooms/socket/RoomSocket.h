#pragma once

#include "app/rooms/model/RoomMessage.h"
#include "app/rooms/socket/XKSocketManager.h"

#include <QJsonArray>

namespace mirovo {

/// One login to one room on the room socket, which ends with this object. Once a newer login has taken the connection
/// over, this one hears nothing, says nothing and closes nothing.
///
/// A message goes out at the call. The signal waits for the server to send it back, and fails after ten seconds.
class RoomSocket {
public:
    /// The room's id is that of its time slot.
    RoomSocket(XKSocketManager& manager, QString roomId, QString userId);
    ~RoomSocket() { logoutSocket(); }
    RoomSocket(const RoomSocket&) = delete;
    RoomSocket& operator=(const RoomSocket&) = delete;

    /// Sends who is in the room: objects with "client_id" and "client_name".
    Signal<QJsonArray> loginSocket();
    void logoutSocket();

    Signal<Ref<RoomMessage>> sayTo(const QString& socketId, RoomAction action, qint64 content = 0);
    Signal<Ref<RoomMessage>> sayToAll(RoomAction action, qint64 content = 0) { return sayTo("all", action, content); }

    /// Every object that is a message; the others are dropped.
    Signal<Ref<RoomMessage>> onRoomMessage() const { return _messages; }
    /// Who is in the room, after each login: a connection that was lost logs in again, and gets a new socket id.
    Signal<QJsonArray> onClientList() const { return _clientLists; }

private:
    bool isLoggedIn() const { return _loginNumber != 0 && _loginNumber == _manager.loginNumber(); }
    void receive(const QJsonObject& object);

    XKSocketManager& _manager;
    const QString _roomId;
    const QString _userId;
    quint64 _loginNumber = 0;
    const std::shared_ptr<QString> _socketId = std::make_shared<QString>();
    Subject<Ref<RoomMessage>> _messages;
    Subject<QJsonArray> _clientLists;
    Disposable _listening;
};

} // namespace mirovo
