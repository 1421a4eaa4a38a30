#include "tests/app/tour/Tour.h"

namespace mirovo {

namespace {

using namespace peers::sample;

struct GuestTradeTour : Tour {
    GuestTradeTour() : Tour("trade") {}
};

struct HostTradeTour : Tour {
    HostTradeTour() : Tour("income") {}
};

TEST_F(GuestTradeTour, LeadsThroughEveryScreen) {
    launchAs(Guest);
    user.tap("我的");
    user.tap("我的消息");
    at("MessageListVC", "messages");
    user.tap("去支付");
    at("PayVC", "payment");
    user.tap("立即支付");
    at("PayVC", "payment-stand-in");
    user.answer("确认支付");
    at("PayVC", "paid");
    user.tap("查看我的Mirovo");
    user.tap("我的");
    user.tap("我的订单");
    at("MineOrderVC", "orders");
    user.tap("待评价");
    lookAt("去评价", "PublishOpinionVC", "evaluation");
    user.tap("已取消");
    at("MineOrderVC", "orders-cancelled");
}

TEST_F(HostTradeTour, LeadsThroughEveryScreen) {
    launchAs(Host);
    user.tap("我的");
    user.tap("我的消息");
    at("MessageListVC", "messages");
    user.scrollToEnd();
    at("MessageListVC", "older-messages");
    user.back();
    user.tap("我的订单");
    at("MineOrderVC", "no-orders");
    user.tap("我卖出的");
    at("MineOrderVC", "orders");
    user.back();
    user.tap("我的收入");
    at("IncomeVC", "income");
    lookAt("提现", "WithdrawVC", "withdrawal");
}

} // namespace

} // namespace mirovo
