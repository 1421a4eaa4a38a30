#pragma once

#include "app/base/Number.h"
#include "app/base/Signal.h"

namespace mirovo {

/// The calls that belong to no record.
class Service {
public:
    static Signal<bool> feedback(const QString& content);
    /// The numbers of unread messages and of unread purchases.
    static Signal<std::pair<Number, Number>> unreadMessages();
    /// The same when the user has done nothing to ask for it, and isn't told of an expired login.
    static Signal<std::pair<Number, Number>> news();
};

} // namespace mirovo
