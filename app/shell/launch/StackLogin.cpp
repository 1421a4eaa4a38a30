#include "app/shell/launch/StackLogin.h"

#include "app/base/Settings.h"
#include "app/data/ModelCenter.h"
#include "app/shell/platform/ClientApi.h"
#include "app/shell/platform/RoomService.h"

namespace mirovo {

void StackLogin::login(const QString& username, const QString& password) {
    const bool isAnother = _openUsername && _openUsername != username;
    if (!isAnother && !_isEnding)
        return begin({username, password});

    _next = {username, password};
    if (isAnother) {
        // The new user says nothing about the role of the old one.
        RoomService::leave(RoomService::Role::Seller);
        RoomService::leave(RoomService::Role::Buyer);
        ModelCenter::sharedCenter().conferenceProgressSignal.send(ConferenceProgress::Leave);
    }
    end();
}

void StackLogin::logout() {
    _next.reset();
    end();
}

void StackLogin::begin(const Account& account) {
    _openUsername = account.username;
    ClientApi::shared().login(account.username, account.password, Settings::value(Settings::RtcServer));
}

void StackLogin::end() {
    if (std::exchange(_isEnding, true))
        return;
    // The stack's end drops a conference without the notice that leaving a room waits for.
    RoomService::whenLeft()
        .flatMap([] { return ClientApi::shared().logout(); })
        .finally([this] {
            _isEnding = false;
            _openUsername.reset();
            if (const auto next = std::exchange(_next, {}))
                begin(*next);
        })
        .subscribe(_bag);
}

} // namespace mirovo
