#include "peers/api/areas/Areas.h"
#include "peers/api/store/Lifecycle.h"

namespace peers {
namespace {

enum class Tab { Booked = 0, Met = 1, Evaluated = 2, Cancelled = 3 };

bool isOnTab(const Order& order, Tab tab, bool asHost) {
    switch (tab) {
    case Tab::Booked:
        return order.state == OrderState::Booked;
    case Tab::Met:
        return asHost ? order.hasMet() : order.state == OrderState::Met;
    case Tab::Evaluated:
        return order.state == OrderState::Evaluated;
    case Tab::Cancelled:
        return order.isCancelled();
    }
    return false;
}

/// Among the cancelled orders "status" tells how the refund stands.
QJsonObject showRow(const View& view, const Order& order) {
    QJsonObject row = view.order(order);
    if (order.state == OrderState::Refunding || order.state == OrderState::Refunded)
        row.insert("status", int(order.state == OrderState::Refunded));
    return row;
}

template <bool asHost>
QJsonObject orders(Call& call) {
    const auto tab = Tab(call.integer("status", int(Tab::Booked), int(Tab::Cancelled)));
    const auto isListed = [&](const Order& order) {
        return (asHost ? call.store.slotOf(order).hostId : order.buyerId) == call.myId() && isOnTab(order, tab, asHost);
    };
    return call.page(call.store.orders.newest(isListed), showRow);
}

QJsonObject detail(Call& call) {
    return {{"order", call.view.order(call.myOrder())}};
}

QJsonObject cancelOrder(Call& call) {
    Order& order = call.myOrder();
    require(call.store.mayCancel(order), "该订单当前不能取消");
    cancel(call.store, order);
    return {};
}

} // namespace

Endpoints orderEndpoints() {
    return {
        {Method::Get, "api/order/my", Access::Member, orders<false>},
        {Method::Get, "api/order/my_sell", Access::Member, orders<true>},
        {Method::Get, "api/order/view", Access::Member, detail},
        {Method::Post, "api/order/cancel", Access::Member, cancelOrder},
    };
}

} // namespace peers
