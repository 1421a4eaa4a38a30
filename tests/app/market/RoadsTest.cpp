#include "app/base/Dates.h"
#include "app/data/Order.h"
#include "app/data/Room.h"
#include "app/data/Topic.h"
#include "tests/app/market/MarketTest.h"

namespace mirovo {

namespace {

using support::valueOf;

class Roads : public MarketTest {
protected:
    void signUp() {
        constexpr auto Phone = "13912345678";
        openMine("登录");
        user.tap("注册账号");
        user.type("phoneField", Phone);
        user.tap("captchaBtn");
        user.type("captchaField", service.lastSmsCode(Phone));
        user.type("passwordField", "first-secret");
        user.tap("nextBtn");
        pickPhoto("cameraBtn");
        user.type("nickField", "可可");
        user.tap("sexButton");
        user.answer("女");
        choose("residenceButton");
        user.tap("completeBtn");
    }

    void findAndFollowTheHost() {
        user.tap("首页");
        user.tap("icn_bar_search");
        user.type("searchBar", "林知");
        user.tap("headBtn");
        user.tap("关注");
        EXPECT_EQ(alert(), "关注成功/");
        user.answer("好的");
        EXPECT_TRUE(user.sees("已关注"));
    }

    void proposeATime() {
        user.tap("约其他时间");
        choose("dateRow");
        choose("timeRow");
        choose("durationRow", "45分钟");
        user.type("priceField", "88.5");
        user.tap("sendBtn");
        user.answer("好的");
    }

    void applyAsHost() {
        openMine("tipView");
        user.tap("姓名");
        user.type("textField", "苏满");
        user.tap("保存");
        user.tap("身份认证");
        user.type("textView", "运营经理");
        user.tap("保存");
        user.tap("从事行业");
        user.tap("软件开发");
        EXPECT_FALSE(user.find("提交").isEnabled());
        user.scrollToEnd();
        pickPhoto("photoButtons_0");
        user.tap("提交");
    }

    void publishATopic() {
        user.type("titleField", "运营入门");
        user.type("contentView", "三年踩过的坑");
        for (int photo = 0; photo < 3; ++photo)
            pickPhoto("addPhotoBtn");
        user.tapTwice("closeBtn");
        user.tap("publishBtn");
        user.tap("添加时间");
        choose("dateRow", QString("%1年").arg(MainQueue::now().date().year() + 1));
        choose("timeRow");
        choose("durationRow", "1小时");
        user.type("priceField", "66");
        choose("placesRow", "2");
        user.tap("saveBtn");
    }

    void setThePayPassword(const QString& password) {
        user.tap("先设置提现密码");
        user.type("loginPasswordField", Guest.password);
        user.tap("captchaBtn");
        user.type("captchaField", service.lastSmsCode(Guest.telephone));
        user.tap("nextBatItem");
        for (const char* field : {"setPayPasswordField", "repeatPasswordField"})
            user.type(field, password);
        user.tap("commitBtn");
    }

    void acceptTheNewestRequest() {
        openMine("我的消息");
        user.tap("接受");
        EXPECT_TRUE(user.sees("已应邀"));
    }

    void payTheAcceptedRequest() {
        openMine("我的消息");
        EXPECT_TRUE(user.text("termsLabel").endsWith("45分钟\n88.50元/次"));
        user.tap("去支付");
        pay();
        EXPECT_TRUE(user.sees("支付成功"));
    }
};

TEST_F(Roads, AGuestSignsUpFindsAHostAndPaysForTwoMeetings) {
    signUp();
    const Ref<User> guest = center.loginUser();
    findAndFollowTheHost();
    user.tap("从零到一做一款产品");
    user.tap("预约");
    EXPECT_TRUE(user.sees("99元"));
    pay();
    user.tap("查看我的Mirovo");
    EXPECT_TRUE(user.sees("待开聊"));
    user.tap("进入聊天室");
    const auto meeting = handed<route::BuyerRoom>();
    EXPECT_EQ(meeting.sellerId, Host.id);
    EXPECT_EQ(meeting.scheduleId, MeetingSlotId);
    EXPECT_EQ(meeting.currentRoom->buyer().size(), 3u);
    user.tap("关闭");

    user.tap("从零到一做一款产品");
    EXPECT_TRUE(user.sees("已预约"));
    proposeATime();
    EXPECT_GE(parseDate(lastForm("api/topic/bespeak")["time"], "yyyy-MM-dd HH:mm:ss"), MainQueue::now().addDays(2));
    user.back();
    EXPECT_TRUE(user.sees("等待中"));
    become(Host);
    acceptTheNewestRequest();
    become(guest);
    payTheAcceptedRequest();
    EXPECT_EQ(valueOf(Order::myOrdersWithStatus(0, 1)).size(), 2u);
}

TEST_F(Roads, AMemberBecomesAHostPublishesAndIsPaid) {
    become(Guest);
    applyAsHost();
    EXPECT_TRUE(user.text("tipLabel").startsWith("您的申请正在审核中(提交时间"));
    service.advance(1min);
    openMine("我的消息");
    user.tap("发布话题");
    publishATopic();
    EXPECT_TRUE(user.sees("1小时 · 已约0/2人"));
    const Ref<Topic> topic = valueOf(valueOf(Topic::topicListWithPageNum(1)).at(0)->topicInfo());
    EXPECT_EQ(topic->affixs().size(), 2u);

    become(Host);
    proposeATime();
    become(Guest);
    acceptTheNewestRequest();
    become(Host);
    payTheAcceptedRequest();
    become(Guest);
    const Ref<Order> order = valueOf(Order::myOrdersSellerWithStatus(0, 1)).at(0);
    const Ref<Room> room = valueOf(Room::roomInfo(order->orderId()));
    valueOf(room->closeLive(room->timeInfo()->scheduleId()));
    become(Host);
    openMine("我的订单");
    user.tap("待评价");
    user.tap("去评价");
    user.tap("ratingView");
    user.type("contentView", "很有收获");
    user.tap("提交评价");
    EXPECT_EQ(lastForm("api/comment/create")["star"], "3");
    EXPECT_TRUE(user.sees("暂无相关订单"));

    become(Guest);
    openMine("收到评价");
    EXPECT_TRUE(user.sees("很有收获"));
    openMine("我的收入");
    EXPECT_EQ(user.text("balanceLabel"), "88.50");
    user.tap("提现");
    setThePayPassword("135790");
    openMine("我的收入");
    user.tap("提现");
    user.type("amountField", "80");
    user.type("passwordField", "135790");
    user.tap("确认提现");
    user.answer("好的");
    EXPECT_EQ(user.text("balanceLabel"), "8.50");
}

} // namespace

} // namespace mirovo
