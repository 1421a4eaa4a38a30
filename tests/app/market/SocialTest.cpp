#include "app/base/SecretStore.h"
#include "app/shell/platform/Device.h"
#include "app/shell/social/SocialService.h"
#include "tests/app/market/MarketTest.h"

#include <QClipboard>
#include <QGuiApplication>

namespace mirovo {

namespace {

class Social : public MarketTest {
protected:
    /// Notes the nickname, or the error's text and code.
    void askWeChat() {
        weChat.sendAuth(WeChatClass::UserInfoScope, "123", "app", *window.visibleViewController())
            .subscribe(
                bag, [this](const QJsonObject& person) { answers << person["nickname"].toString(); },
                [this](const Error& error) { answers << error.displayText() + QString::number(error.code); });
        user.settle();
    }

    QStringList answers;
    DisposeBag bag;
};

TEST_F(Social, WeChatSignsInAndItsSecretsGoWithTheLogin) {
    openMine("登录");
    user.tap("wechatBtn");
    user.answer("以“苏小满”授权");
    EXPECT_TRUE(user.sees(Guest.nickName));
    EXPECT_EQ(SecretStore::value("openid"), GuestWeChatOpenId);
    EXPECT_TRUE(SecretStore::value("access_token").isNull());
    center.setLoginUser(nullptr);
    EXPECT_TRUE(SecretStore::value("openid").isNull());
}

TEST_F(Social, AWeChatSignInEndsOnEveryRoad) {
    for (const char* button : {"取消", "拒绝"}) {
        askWeChat();
        user.answer(button);
    }
    for (const char* path : {"social/sns/oauth2/access_token", "social/sns/userinfo"}) {
        service.misbehave(path, Fault::answer({.body = R"({"errcode":40001})"}).once());
        askWeChat();
        user.answer("以“新朋友”授权");
    }
    service.misbehave(Fault::answer({.body = "{}"}));
    askWeChat();
    user.answer("取消");
    service.behave();
    service.misbehave("social/wechat/auth", Fault::cut().once());
    askWeChat();
    askWeChat();
    askWeChat();
    user.answer("以“新朋友”授权");
    EXPECT_THAT(answers, ElementsAre("用户取消授权-2", "授权失败-4", "授权失败40001", "授权失败40001", "授权失败-1",
                                     "授权失败-1", "用户取消授权-2", "新朋友"));
}

TEST_F(Social, AWeChatAnswerWithAForeignStateIsDropped) {
    askWeChat();
    Device::shared().openedUrls.send(QUrl("mirovo-wechat://auth?errcode=0&code=stolen&state=123"));
    user.settle();
    EXPECT_THAT(service.requests("social/sns/oauth2/access_token"), IsEmpty());
    EXPECT_THAT(answers, IsEmpty());
}

TEST_F(Social, StoredWeChatTokensAreRefreshedOrElseAskedForAnew) {
    service.misbehave("social/sns/userinfo", Fault::cut().once());
    askWeChat();
    user.answer("以“新朋友”授权");
    askWeChat();
    EXPECT_FALSE(user.question());
    EXPECT_EQ(answers.value(1), "新朋友");

    SecretStore::setValue("access_token", "stale");
    askWeChat();
    EXPECT_TRUE(alert().startsWith("模拟微信"));
    user.answer("取消");

    // Whoever signs in next may be another person.
    service.misbehave("social/sns/userinfo", Fault::cut().once());
    askWeChat();
    user.answer("以“新朋友”授权");
    become(Host);
    askWeChat();
    EXPECT_TRUE(alert().startsWith("模拟微信"));
}

TEST_F(Social, ALateAnswerBindsNothingToWhoeverHasSignedInMeanwhile) {
    const auto bindInSettings = [this](const QString& row) {
        openMine("设置");
        user.tap(row);
    };
    const auto withdraw = [this] {
        openMine("我的收入");
        user.tap("提现");
        user.type("amountField", "1");
        user.type("passwordField", HostPayPassword);
        user.tap("确认提现");
    };
    const std::tuple<Account, std::function<void()>, QString> cases[] = {
        {Host, withdraw, "以“林知远”授权"},
        {Host, [&] { bindInSettings("微信"); }, "以“林知远”授权"},
        {Guest, [&] { bindInSettings("微博"); }, "以“新朋友”授权"},
    };
    for (const auto& [account, begin, answer] : cases) {
        become(account);
        begin();
        ASSERT_TRUE(alert().startsWith("模拟微")) << alert().toStdString();
        center.setLoginUser(nullptr);
        support::valueOf(User::loginWithUsername(Newcomer.telephone, Newcomer.password, {}));
        user.answer(answer);
        EXPECT_THAT(service.requests("api/connect/bind"), IsEmpty()) << answer.toStdString();
        EXPECT_FALSE(user.isLoading());
    }
}

TEST_F(Social, TheSettingsTellWhyAWeChatAccountWasNotBound) {
    become(Host);
    openMine("设置");
    service.misbehave("social/sns/oauth2/access_token", Fault::cut());
    user.tap("微信");
    user.answer("以“林知远”授权");
    EXPECT_EQ(alert(), "绑定失败/请求任务超时");
}

TEST_F(Social, WeiboAnswersWithTheProfileOrWithoutIt) {
    const auto authorize = [this](const QString& button) {
        WeiboAuthorization answer{.code = 1};
        weibo.oAuthSinaWeibolandingWithRedirectURI("https://example.org")
            .subscribe(bag, [&](const WeiboAuthorization& given) { answer = given; });
        Device::shared().openedUrls.send(QUrl("mirovo-weibo://share?status=0"));
        user.answer(button);
        bag.clear();
        return QString("%1 %2 %3")
            .arg(answer.code)
            .arg(answer.user["userId"].toString())
            .arg(answer.user["sex"].toInt());
    };
    EXPECT_EQ(authorize("以“新朋友”授权"), "0 weibo-newcomer 2");
    EXPECT_EQ(authorize("取消"), "-1  0");
    service.misbehave("social/weibo/profile", Fault::cut());
    EXPECT_EQ(authorize("以“林知远”授权"), "2215 weibo-host 0");
}

TEST_F(Social, TheSheetSharesCopiesAndReports) {
    become(Guest);
    go(route::UserPage{Host.id});
    const auto share = [this](const QString& entry, const QString& answer) {
        user.tap("icn_share");
        EXPECT_FALSE(user.sees("删除话题"));
        user.tap(entry);
        user.answer(answer);
    };
    share("微信朋友圈", "分享到朋友圈");
    EXPECT_EQ(lastForm("social/wechat/share")["title"], "【Mirovo】林知远 约你视频聊天啦，快Mirovo见吧");
    EXPECT_FALSE(imageWithData(QByteArray::fromBase64(lastForm("social/wechat/share")["thumb"].toLatin1())).isNull());
    share("新浪微博", "发布");
    share("复制链接", "好的");
    EXPECT_TRUE(QGuiApplication::clipboard()->text().endsWith("weixin/user/view?id=101"));
    EXPECT_EQ(lastForm("social/weibo/share")["url"], QGuiApplication::clipboard()->text());
    share("举报", "欺诈骗钱");
    EXPECT_EQ(alert(), "/举报成功");
    EXPECT_EQ(lastForm("api/user/report"), (QMap<QString, QString>{{"id", Host.id}, {"content", "欺诈骗钱"}}));

    user.answer("好的");

    // A topic's page loads anew, in case the service counts it.
    go(route::TopicDetail{topicWithId(TopicId)});
    service.clearRequests();
    share("微信好友", "发送给朋友");
    EXPECT_EQ(service.requests("api/topic/view").size(), 1u);
}

TEST_F(Social, TheSheetSaysWhichAppIsMissing) {
    socialClients.reset();
    go(route::UserPage{Host.id});
    for (const auto& [entry, message] : {std::pair{"微信好友", "您暂未安装微信客户端"},
                                         {"微信朋友圈", "您暂未安装微信客户端"},
                                         {"新浪微博", "您暂未安装微博客户端"}}) {
        user.tap("icn_share");
        user.tap(entry);
        EXPECT_EQ(alert(), QString("温馨提示/") + message);
        user.answer("好的");
    }
}

} // namespace

} // namespace mirovo
