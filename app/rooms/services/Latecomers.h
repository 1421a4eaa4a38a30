#pragma once

#include "app/data/Room.h"

#include <map>

namespace mirovo {

/// Finds out about those on the room socket whom the room's record doesn't name. Places are sold until the meeting
/// begins, so they may have booked since. They may also be anybody, since the socket's login proves nobody's name: so a
/// question is about all who have come meanwhile, and after one that found nobody the next waits ten seconds. One that
/// got no answer, or that nobody is logged in to ask, comes again then.
class Latecomers {
public:
    struct Guest {
        Ref<User> user;
        QString socketId;
    };

    explicit Latecomers(QString orderId) : _orderId(std::move(orderId)) {}

    void onLogin(const QString& userId, const QString& socketId);
    /// Those who have booked, as soon as that is known.
    Signal<Guest> guests() const { return _guests; }

private:
    using SocketIds = std::map<QString, QString>;

    void ask();

    const QString _orderId;
    /// By user id.
    SocketIds _unknown;
    SocketIds _asked;
    bool _isAsking = false;
    Subject<Guest> _guests;
    DisposeBag _bag;
};

} // namespace mirovo
