#include "app/rooms/services/Latecomers.h"

#include "app/base/MainQueue.h"
#include "app/data/ModelCenter.h"

namespace mirovo {

namespace {

constexpr auto RetryDelay = 10s;

} // namespace

void Latecomers::onLogin(const QString& userId, const QString& socketId) {
    if (_strangers.contains(userId))
        return;
    _unknown[userId] = socketId;
    ask();
}

void Latecomers::ask() {
    if (_isAsking || _unknown.empty())
        return;
    _isAsking = true;
    const auto goOn = [this] {
        _isAsking = false;
        ask();
    };
    const SocketIds asked = std::exchange(_unknown, {});
    const auto askAgainLater = [this, asked, goOn] {
        _unknown.insert(asked.begin(), asked.end());
        MainQueue::after(_bag, RetryDelay, goOn);
    };
    const auto isLoggedIn = ModelCenter::sharedCenter().loginUser() != nullptr;
    (isLoggedIn ? Room::roomInfo(_orderId) : Signal<Ref<Room>>::empty())
        .onSuccess(goOn)
        .onEmpty(askAgainLater)
        .onError(askAgainLater)
        .subscribe(_bag, [this, asked](const Ref<Room>& present) { onAnswer(asked, present->buyer()); });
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
