#pragma once

#include "app/data/ModelCenter.h"
#include "app/data/StoredLogin.h"
#include "app/shell/launch/AppDelegate.h"
#include "app/shell/launch/MainVC.h"
#include "app/shell/routes/Routes.h"
#include "app/shell/routes/Slots.h"
#include "tests/app/support/ScreenTest.h"
#include "tests/app/support/platform/FakePlatform.h"
#include "tests/app/support/service/LoopbackService.h"

#include <QCoreApplication>

namespace mirovo {

using peers::Fault;
using peers::sample::Guest;
using peers::sample::Host;
using peers::sample::Newcomer;
using testing::ElementsAre;
using testing::IsEmpty;

/// The least that the third tab must offer the shell's tests: who is logged in, and the ways to sign-in and settings.
class MinePage : public ViewController {
    void viewDidLoad() override {
        auto* account = new Button;
        auto* settings = new Button("设置");
        ModelCenter::sharedCenter().followLoginUser(&User::nickName).subscribe(bag(), [account](const QString& name) {
            account->setTitle(name.isEmpty() ? "登录" : name);
        });
        account->tapped().subscribe(bag(), [this] { requireLogin(*this); });
        settings->tapped().subscribe(bag(), [this] { open(*this, route::Settings{}); });
        auto* column = new QVBoxLayout(&view());
        column->addWidget(account);
        column->addWidget(settings);
    }
};

/// The app on a fake device, before its launch. The screens that the shell leads to are stand-ins.
class AppTest : public ScreenTest {
protected:
    static constexpr auto UnreadPath = "api/systemPushQueue/unread";
    static constexpr auto ProfilePath = "api/user/user_info";

    AppTest() {
        QCoreApplication::setApplicationVersion("2.3.4");
        standInFor({"Login", "LoginVC", "PerfectInformationVC", "ModifyPhoneVC", "ResettingPasswordVC", "IndexVC",
                    "DiscoverVC", "MessageListVC", "SellerRoomVC", "SingleSellerRoomVC", "BuyerRoomVC",
                    "SingleBuyerRoomVC"});
    }

    void storeLogin(const peers::sample::Account& account) {
        User stored;
        stored.userId = account.id;
        stored.token = service.issueToken(account);
        StoredLogin::save(stored);
        User::setShownWelcome();
    }

    /// Starts with that account's stored login, or a visitor's second start; then forgets what the device was told.
    void launch(const std::optional<peers::sample::Account>& account = {}) {
        account ? storeLogin(*account) : User::setShownWelcome();
        ASSERT_TRUE(app.didFinishLaunching());
        user.settle();
        platform.calls.clear();
        service.clearRequests();
    }

    void setUnread(int messages, int bookings = 0) {
        service.misbehave(UnreadPath, Fault::payload({{"count", messages}, {"count_buy", bookings}}));
    }
    QString badge() {
        user.settle();
        return MainVC::installed()->tabBar().badgeValue(MainVC::MineTab);
    }

    ModelCenter& center = ModelCenter::sharedCenter();
    support::LoopbackService service;
    FakePlatform platform;
    Disposable thirdTab =
        Registry::replaceScreen("MineVC", [](const std::any&) { return loadFromNibFile<MinePage>(); });
    AppDelegate app;
};

inline const Question::Texts expiryAlert{"温馨提示", "登录状态已失效，请重新登录", "取消", {"登录"}};

} // namespace mirovo
