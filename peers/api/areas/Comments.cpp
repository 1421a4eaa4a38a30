#include "peers/api/areas/Areas.h"
#include "peers/api/store/Lifecycle.h"

namespace peers {
namespace {

constexpr int MostStars = 5;

/// An order that has an evaluation takes further ones.
QJsonObject create(Call& call) {
    Order* order = call.store.orders.first(is(&Order::number, call.text("order_no")));
    require(order && order->buyerId == call.myId(), "订单不存在");
    require(order->hasMet(), "交流结束后才能评价");
    return call.view.evaluation(evaluate(call.store, *order, call.integer("star", 0, MostStars), call.text("content")));
}

QJsonObject written(Call& call) {
    return call.page(call.store.commentsBy(call.me()), &View::evaluation);
}

QJsonObject received(Call& call) {
    return call.page(call.store.commentsAbout(call.me()), &View::evaluation);
}

} // namespace

Endpoints commentEndpoints() {
    return {
        {Method::Post, "api/comment/create", Access::Member, create},
        {Method::Get, "api/comment/my", Access::Member, written},
        {Method::Get, "api/comment/receive", Access::Member, received},
    };
}

} // namespace peers
