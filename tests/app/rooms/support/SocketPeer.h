#pragma once

#include "app/rooms/socket/RoomSocket.h"
#include "tests/app/support/Await.h"

namespace mirovo {

/// Another phone on the room socket, which says what a test tells it to and notes all that it hears.
class SocketPeer {
public:
    SocketPeer(const QString& roomId, const QString& userId) : _socket(_manager, roomId, userId) {
        _socket.onRoomMessage().subscribe(_bag, [this](const Ref<RoomMessage>& message) {
            if (message->type == "login")
                _socketIds[message->fromSocketName] = message->fromSocketId;
            _heard.push_back(message);
        });
        for (const QJsonValue& client : support::valueOf(_socket.loginSocket()))
            _socketIds[client["client_name"].toString()] = client["client_id"].toString();
    }

    /// Whether that user has been in the room.
    bool knows(const QString& userId) const { return _socketIds.contains(userId); }

    /// Returns once the server has passed it on.
    void say(RoomAction action, qint64 content = 0) { support::valueOf(_socket.sayToAll(action, content)); }
    void sayTo(const QString& userId, RoomAction action, qint64 content = 0) {
        EXPECT_TRUE(support::runUntil([&] { return knows(userId); }));
        support::valueOf(_socket.sayTo(_socketIds[userId], action, content));
    }

    /// The contents of the messages with that action so far.
    std::vector<qint64> heard(RoomAction action) const {
        std::vector<qint64> contents;
        for (const Ref<RoomMessage>& message : _heard) {
            if (message->action() == action)
                contents.push_back(message->content.toInt64());
        }
        return contents;
    }
    /// Waits for a message with that action and content.
    [[nodiscard]] bool hears(RoomAction action, qint64 content = 0) const {
        return support::runUntil([&] { return std::ranges::count(heard(action), content) > 0; });
    }

private:
    XKSocketManager _manager;
    RoomSocket _socket;
    std::map<QString, QString> _socketIds;
    Refs<RoomMessage> _heard;
    DisposeBag _bag;
};

} // namespace mirovo
