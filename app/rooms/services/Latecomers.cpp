#include "app/rooms/services/Latecomers.h"

#include "app/data/ModelCenter.h"

namespace mirovo {

void Latecomers::onLogin(const QString& userId, const QString& socketId) {
    if (_strangers.contains(userId))
        return;
    _unknown[userId] = socketId;
    ask();
}

void Latecomers::ask() {
    if (_isAsking || _unknown.empty() || !ModelCenter::sharedCenter().loginUser())
        return;
    _isAsking = true;
    const auto goOn = [this] {
        _isAsking = false;
        ask();
    };
    const auto answered = [this, asked = std::exchange(_unknown, {})](const Ref<Room>& present) {
        onAnswer(asked, present->buyer());
    };
    Room::roomInfo(_orderId).finally(goOn).subscribe(_bag, answered);
}

void Latecomers::onAnswer(const SocketIds& asked, const Refs<User>& booked) {
    for (const auto& [userId, socketId] : asked) {
        const auto found = std::ranges::find(booked, userId, [](const Ref<User>& user) { return user->userId(); });
        if (found == booked.end())
            _strangers.insert(userId);
        else
            _guests.send({*found, socketId});
    }
}

} // namespace mirovo
