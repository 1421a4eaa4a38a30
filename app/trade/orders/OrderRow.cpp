#include "app/trade/orders/OrderRow.h"

namespace mirovo {

std::vector<OrderTab> OrderTab::all(bool asHost) {
    if (asHost)
        return {
            {"待开聊", Kind::Coming, true, 0}, {"交易成功", Kind::Done, true, 1}, {"已取消", Kind::Cancelled, true, 3}};
    return {{"已预约", Kind::Coming, false, 0},
            {"待评价", Kind::ToEvaluate, false, 1},
            {"交易成功", Kind::Done, false, 2},
            {"已取消", Kind::Cancelled, false, 3}};
}

OrderRow::Action OrderRow::action() const {
    if (tab.kind == OrderTab::Kind::ToEvaluate)
        return Action::Evaluate;
    if (tab.kind == OrderTab::Kind::Done && !tab.asHost)
        return Action::EvaluateAgain;
    if (tab.kind != OrderTab::Kind::Coming)
        return Action::None;
    const OrderAction byTime = Order::orderTypeWithDate(order->scheduleTime());
    if (byTime == OrderAction::EnterRoom)
        return Action::EnterRoom;
    return byTime == OrderAction::Cancel && order->canCancel().toBool() ? Action::Cancel : Action::None;
}

QString OrderRow::actionTitle() const {
    switch (action()) {
    case Action::EnterRoom:
        return "进入聊天室";
    case Action::Cancel:
        return "取消订单";
    case Action::Evaluate:
        return "去评价";
    case Action::EvaluateAgain:
        return "追加评价";
    case Action::None:
        break;
    }
    return {};
}

QString OrderRow::stateText() const {
    if (tab.kind != OrderTab::Kind::Cancelled)
        return tab.title;
    return order->status() == 0 ? "待退款" : order->status() == 1 ? "已退款" : "已取消";
}

} // namespace mirovo
