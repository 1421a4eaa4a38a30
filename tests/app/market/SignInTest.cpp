#include "tests/app/market/MarketTest.h"

namespace mirovo {

namespace {

/// The user has put off signing in again when the login expired, and goes on.
class SignIn : public MarketTest {
protected:
    void openAs(const Account& owner, const QStringList& way) {
        become(owner);
        openMine(way.first());
        for (const QString& button : way.mid(1))
            user.tap(button);
    }
    void letLoginExpire() {
        service.expireLogins();
        center.loginUser()->myInfo().start();
        user.answer("取消");
        service.clearRequests();
    }
    void signIn(const Account& account) {
        user.type("phoneTextField", account.telephone);
        user.type("passwordTextField", account.password);
        user.tap("loginBtn");
    }
    void proveIdentity(const QString& password, const QString& phone) {
        user.type("loginPasswordField", password);
        enterCode(phone);
    }
    void enterCode(const QString& phone) {
        user.tap("captchaBtn");
        user.type("captchaField", service.lastSmsCode(phone));
    }
    void chooseTerms() {
        choose("dateRow", QString("%1年").arg(MainQueue::now().date().year() + 1));
        choose("timeRow");
        choose("durationRow");
        user.type("priceField", "66");
    }
};

TEST_F(SignIn, IsOfferedOnceByAFormWithoutALoginAndLeavesWhatWasWritten) {
    constexpr auto Text = "慢慢来";
    constexpr auto FreePhone = "13912345678";
    const auto write = [&](const QString& field) { return [&, field] { user.type(field, Text); }; };
    const auto writeTopic = [&] {
        user.type("titleField", Text);
        user.type("contentView", "三年踩过的坑");
    };
    const auto offerTime = [&] {
        chooseTerms();
        choose("placesRow");
    };
    const auto askForTime = [&] {
        user.tap("topicRow");
        user.tap("titleLabel");
        chooseTerms();
        user.type("noteView", Text);
    };
    const auto withdraw = [&] {
        user.type("amountField", "1.23");
        user.type("passwordField", HostPayPassword);
    };
    const auto changePassword = [&] {
        user.type("passwordField", Host.password);
        for (const char* field : {"confirmField", "modifyPasswordField"})
            user.type(field, "brand-new");
    };
    const auto provePayPassword = [&] { proveIdentity(HostPayPassword, Host.telephone); };
    const auto changePayPassword = [&] {
        provePayPassword();
        user.tap("下一步");
        for (const char* field : {"setPayPasswordField", "repeatPasswordField"})
            user.type(field, "135790");
    };
    const auto changePhone = [&] {
        proveIdentity(Guest.password, Guest.telephone);
        user.tap("下一步");
        user.type("phoneField", FreePhone);
        enterCode(FreePhone);
    };
    support::valueOf((service.actAs(Host), User::bindTheThirdWithType(SocialType::WeChat, "wechat-host")));
    const std::tuple<Account, QStringList, std::function<void()>, QString, const char*, QString> forms[] = {
        {Host, {"我的话题", "发布"}, writeTopic, "publishBtn", "api/topic/create", Text},
        {Host, {"我的话题", "titleLabel", "添加时间"}, offerTime, "saveBtn", "api/times/create", "66"},
        {Guest, {"关注Tavren", "nameLabel", "发起预约"}, askForTime, "sendBtn", "api/topic/bespeak", Text},
        {Guest, {"我的订单", "待评价", "去评价"}, write("contentView"), "提交评价", "api/comment/create", Text},
        {Guest, {"设置", "意见反馈"}, write("enteringTextView"), "提交", "api/feedback/create", Text},
        {Guest, {"avatarBtn", "标签", "自定义标签"}, write("textField"), "完成", "api/tag/create", Text},
        {Host, {"我的收入", "提现"}, withdraw, "确认提现", "api/user/withdraw", "1.23"},
        {Host, {"设置", "提现密码管理"}, provePayPassword, "下一步", "api/user/update_pay_password", HostPayPassword},
        {Host, {"设置", "提现密码管理"}, changePayPassword, "保存", "api/user/set_pay_password", "135790"},
        {Host, {"设置", "修改密码"}, changePassword, "完成", "api/user/password", "brand-new"},
        {Guest, {"设置", "手机"}, changePhone, "完成", "api/user/change_telephone", FreePhone}};
    for (const auto& [owner, way, fillIn, button, path, text] : forms) {
        SCOPED_TRACE(path);
        openAs(owner, way);
        fillIn();
        letLoginExpire();
        Button& sender = user.find<Button>(button);
        sender.click();
        sender.click();
        EXPECT_EQ(user.screenName(), "LoginVC");
        EXPECT_THAT(service.requests(path), IsEmpty());
        signIn(owner);
        user.tap(button);
        EXPECT_THAT(lastForm(path).values(), testing::Contains(text));
        if (user.question())
            user.answer(user.question()->cancelButton);
    }
}

TEST_F(SignIn, IsOfferedByAButtonThatNeedsALogin) {
    const std::tuple<Account, QStringList, QStringList> buttons[] = {
        {Host, {"我的话题", "发布"}, {"addPhotoBtn"}},
        {Host, {"我的收入", "提现"}, {"先设置提现密码"}},
        {Guest, {"关注Tavren", "nameLabel"}, {"icn_share", "举报"}}};
    for (const auto& [owner, way, taps] : buttons) {
        SCOPED_TRACE(taps.last().toStdString());
        openAs(owner, way);
        letLoginExpire();
        for (const QString& button : taps)
            user.tap(button);
        EXPECT_EQ(user.screenName(), "LoginVC");
        window.visibleViewController()->dismissViewController();
    }
}

TEST_F(SignIn, OfSomebodyElseFindsNothingOfTheLastUsersSearch) {
    const auto search = [this](const QString& text) {
        user.type("searchBar", text);
        EXPECT_TRUE(user.sees("林知远"));
    };
    const auto searched = [this] {
        return user.find<TextField>("searchBar").text() + (user.sees("林知远") ? " found" : "");
    };
    const auto signOut = [this] {
        MainVC::installed()->setSelectedIndex(MainVC::MineTab);
        user.tap("设置");
        user.tap("退出登录");
        user.answer("是的");
        user.waitUntil([this] { return !center.loginUser(); }, "the end of the login");
        MainVC::installed()->setSelectedIndex(MainVC::HomeTab);
        user.settle();
    };
    user.tap("icn_bar_search");
    search("林");
    become(Guest);
    EXPECT_EQ(searched(), "林 found") << "the visitor has signed in";
    letLoginExpire();
    become(Guest);
    EXPECT_EQ(searched(), "林 found") << "the same user is back";
    letLoginExpire();
    become(Host);
    EXPECT_EQ(searched(), "");

    whileHeld("api/site/search", [&] {
        user.type("searchBar", "林");
        signOut();
    });
    EXPECT_EQ(searched(), "");
    search("林");
    become(Guest);
    EXPECT_EQ(searched(), "林 found") << "it was the visitor's";
}

TEST_F(SignIn, OfSomebodyElseClosesADraftButNoPublishedTopic) {
    for (const auto& [button, next] : {std::pair{"存草稿", "IndexVC"}, {"publishBtn", "TopicDetailVC"}}) {
        become(Host);
        go(route::PublishTopic{});
        user.type("titleField", QString("慢慢来") + button);
        user.type("contentView", "三年踩过的坑");
        user.tap(button);
        EXPECT_EQ(user.screenName(), "TopicDetailVC");
        letLoginExpire();
        become(Host);
        EXPECT_EQ(user.screenName(), "TopicDetailVC");
        letLoginExpire();
        become(Guest);
        EXPECT_EQ(user.screenName(), next);
    }
}

} // namespace

} // namespace mirovo
