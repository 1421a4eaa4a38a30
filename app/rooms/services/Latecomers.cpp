#include "app/rooms/services/Latecomers.h"

#include "app/base/MainQueue.h"
#include "app/data/ModelCenter.h"

namespace mirovo {

namespace {

constexpr auto RestAfterStrangers = 10s;
/// Longer than any user id.
constexpr qsizetype LongestName = 64;
constexpr std::size_t MostNames = 10'000;

} // namespace

void Latecomers::onLogin(const QString& userId, const QString& socketId) {
    if (userId.size() > LongestName || socketId.size() > LongestName || _unknown.size() >= MostNames)
        return;
    _unknown[userId] = socketId;
    ask();
}

void Latecomers::ask() {
    if (_isAsking || _unknown.empty())
        return;
    _isAsking = true;
    const auto askAgainAfter = [this](MainQueue::Duration delay) {
        MainQueue::after(_bag, delay, [this] {
            _isAsking = false;
            ask();
        });
    };
    _asked = std::exchange(_unknown, {});
    const auto tryLater = [this, askAgainAfter] {
        _unknown.merge(_asked);
        askAgainAfter(RestAfterStrangers);
    };
    const auto isLoggedIn = ModelCenter::sharedCenter().loginUser() != nullptr;
    (isLoggedIn ? Room::roomInfo(_orderId) : Signal<Ref<Room>>::empty())
        .onEmpty(tryLater)
        .onError(tryLater)
        .subscribe(_bag, [this, askAgainAfter](const Ref<Room>& present) {
            std::vector<Guest> found;
            for (const Ref<User>& user : present->buyer()) {
                if (const auto login = _asked.find(user->accountId()); login != _asked.end())
                    found.push_back({user, login->second});
            }
            askAgainAfter(found.empty() ? RestAfterStrangers : 0ms);
            for (const Guest& guest : found)
                _guests.send(guest);
        });
}

} // namespace mirovo
