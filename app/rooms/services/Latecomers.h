#pragma once

#include "app/data/Room.h"

#include <map>
#include <set>

namespace mirovo {

/// Finds out about those on the room socket whom the room's record doesn't name. Places are sold until the meeting
/// begins, so they may have booked since. They may also be anybody, since the socket's login proves nobody's name: so
/// there is one question at a time, and none twice for a name without a booking. A question that got no answer, or that
/// nobody is logged in to ask, comes again later.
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
    void onAnswer(const SocketIds& asked, const Refs<User>& booked);

    const QString _orderId;
    /// By user id.
    SocketIds _unknown;
    std::set<QString> _strangers;
    bool _isAsking = false;
    Subject<Guest> _guests;
    DisposeBag _bag;
};

} // namespace mirovo
