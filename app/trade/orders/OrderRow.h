#pragma once

#include "app/data/Order.h"

namespace mirovo {

/// One of the lists of orders.
struct OrderTab {
    enum class Kind { Coming, ToEvaluate, Done, Cancelled };

    QString title;
    Kind kind;
    bool asHost;
    /// By which the service knows the list.
    int status;

    /// The guest's four tabs, or the host's three.
    static std::vector<OrderTab> all(bool asHost);
};

/// An order as one of the tabs lists it.
struct OrderRow {
    enum class Action { None, EnterRoom, Cancel, Evaluate, EvaluateAgain };

    Ref<Order> order;
    OrderTab tab;

    /// What the row's button does now.
    Action action() const;
    /// Empty when there is no button.
    QString actionTitle() const;
    QString stateText() const;
};

} // namespace mirovo
