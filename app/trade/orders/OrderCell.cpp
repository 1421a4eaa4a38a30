#include "app/data/ModelCenter.h"
#include "app/shell/rows/NibCell.h"
#include "app/shell/text/DateUtil.h"
#include "app/shell/text/Wording.h"
#include "app/trade/orders/OrderRow.h"
#include "app/ui/Screen.h"

namespace mirovo {

namespace {

/// Shows an `OrderRow`.
class OrderCell : public NibCell {
public:
    OrderCell() {
        action("touchAction:", [this] { ModelCenter::sharedCenter().mineOrderCommand.execute(_order); });
    }

private:
    void shouldUpdateCellWithObject(const NINibCellObject& object) override {
        const auto& row = object.info<OrderRow>();
        const auto timeText = [](const QDateTime& time) { return DateUtil::stringWithDate(time, "yyyy-MM-dd HH:mm"); };
        _order = row.order;
        _numberLabel->setText("订单流水：" + _order->orderNO());
        _stateLabel->setText(row.stateText());
        _titleLabel->setText(_order->topicTitle());
        _personLabel->setText(row.tab.asHost ? "买家：" + _order->buyerName() : "Tavren：" + _order->sellerName());
        _startLabel->setText("开始时间：" + timeText(_order->scheduleTime()));
        _orderTimeLabel->setText("下单时间：" + timeText(_order->orderTime()));
        _priceLabel->setText(priceText(_order->price()));
        showAction(row);
        // The time to enter the room may come while the row shows.
        MainQueue::every(reuseBag(), 10s, [this, row] { showAction(row); });
    }

    void showAction(const OrderRow& row) {
        _actionBtn->setTitle(row.actionTitle());
        _actionBtn->setHidden(row.action() == OrderRow::Action::None);
    }

    Outlet<Label> _numberLabel{this, "numberLabel"};
    Outlet<Label> _stateLabel{this, "stateLabel"};
    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<Label> _personLabel{this, "personLabel"};
    Outlet<Label> _startLabel{this, "startLabel"};
    Outlet<Label> _orderTimeLabel{this, "orderTimeLabel"};
    Outlet<Label> _priceLabel{this, "priceLabel"};
    Outlet<Button> _actionBtn{this, "actionBtn"};
    Ref<Order> _order;
};

MIROVO_REGISTER(OrderCell);

} // namespace

} // namespace mirovo
