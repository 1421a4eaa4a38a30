#include "app/shell/bases/PagedListVC.h"
#include "app/shell/bases/SegmentedController.h"
#include "app/shell/routes/Purchases.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/text/Wording.h"
#include "app/trade/orders/OrderRow.h"
#include "app/trade/orders/PublishOpinionVC.h"

namespace mirovo {

namespace {

/// The orders of one tab.
class OrderVC : public PagedListVC<Order> {
public:
    explicit OrderVC(OrderTab tab)
        : PagedListVC({.cellNib = "OrderCell",
                       .emptyText = "暂无相关订单",
                       .estimatedRowHeight = 200,
                       .headerHeight = 8,
                       .isPersonal = true}),
          _tab(std::move(tab)) {
        fillWhileShown(*this, ModelCenter::sharedCenter().mineOrderCommand,
                       [this](const Ref<Order>& order) { act(order); });
        reloadOnReturn();
    }

private:
    Signal<Refs<Order>> loadPage(int number) override {
        return _tab.asHost ? Order::myOrdersSellerWithStatus(_tab.status, number)
                           : Order::myOrdersWithStatus(_tab.status, number);
    }

    Row cellObjectWithObject(const Ref<Order>& order) override {
        return NINibCellObject::objectWithNib("OrderCell", OrderRow{order, _tab}, order->orderId());
    }

    void act(const Ref<Order>& order) {
        switch (OrderRow{order, _tab}.action()) {
        case OrderRow::Action::EnterRoom:
            return enterRoom(*this, order->orderId(), order->scheduleId(),
                             _tab.asHost ? order->scheduleTime() : QDateTime());
        case OrderRow::Action::Cancel:
            return cancel(*order);
        case OrderRow::Action::Evaluate:
        case OrderRow::Action::EvaluateAgain:
            return push(loadFromNibFile<PublishOpinionVC>(order));
        case OrderRow::Action::None:
            return reload();
        }
    }

    void cancel(const Order& order) {
        const QString question = questionAbout("款项会原路退回，确定要取消吗？", order.topicTitle(),
                                               order.scheduleTime(), _tab.asHost ? order.buyerName() : QString());
        Alert::confirm("取消订单", question, "再想想", "确定").subscribe(bag(), [this, orderId = order.orderId()] {
            submit(Order::cancelOrderWithId(orderId).onError(reportChange("取消", "已取消的订单")),
                   [] { ModelCenter::sharedCenter().refreshList.execute(); });
        });
    }

    OrderTab _tab;
};

/// The user's orders by their state. A host can switch between those they bought and those they sold.
class MineOrderVC : public SegmentedController {
    void viewDidLoad() override {
        setSide(false);
        SegmentedController::viewDidLoad();
        if (const Ref<User>& user = ModelCenter::sharedCenter().loginUser(); user && user->isApprovedHost())
            _sideBtn = &navigationBar().addRightButton("我卖出的", {}, [this] { switchSide(); });
    }

    QStringList titles() override {
        QStringList titles;
        for (const OrderTab& tab : OrderTab::all(_asHost))
            titles << tab.title;
        return titles;
    }

    std::vector<ScreenPtr> subViewControllers() override { return _pages; }

    void setSide(bool asHost) {
        _asHost = asHost;
        setTitle(asHost ? "卖出的订单" : "我的订单");
        _pages.clear();
        for (const OrderTab& tab : OrderTab::all(asHost))
            _pages.push_back(loadFromNibFile<OrderVC>(tab));
    }

    void switchSide() {
        setSide(!_asHost);
        _sideBtn->setTitle(_asHost ? "我买到的" : "我卖出的");
        initPageViewController();
        refreshSegmented();
    }

    bool _asHost = false;
    std::vector<ScreenPtr> _pages;
    Button* _sideBtn = nullptr;
};

MIROVO_REGISTER(MineOrderVC);

} // namespace

} // namespace mirovo
