#pragma once

#include "app/data/ModelCenter.h"
#include "app/data/StoredLogin.h"
#include "app/shell/launch/AppDelegate.h"
#include "app/shell/launch/MainVC.h"
#include "app/ui/screens/MissingScreen.h"
#include "tests/app/support/ScreenTest.h"
#include "tests/app/support/platform/FakePlatform.h"
#include "tests/app/support/service/LoopbackService.h"

#include <QCoreApplication>

namespace mirovo {

using peers::Fault;
using peers::sample::kGuest;
using peers::sample::kHost;
using peers::sample::kNewcomer;
using testing::ElementsAre;
using testing::IsEmpty;

/// The app on a fake device, before its launch. The account screens are pages that keep what they are handed.
class AppTest : public ScreenTest {
protected:
    static constexpr auto unreadPath = "api/systemPushQueue/unread";
    static constexpr auto profilePath = "api/user/user_info";

    AppTest() {
        QCoreApplication::setApplicationVersion("2.3.4");
        for (const char* name : {"Login", "LoginVC", "PerfectInformationVC", "ModifyPhoneVC", "ResettingPasswordVC"})
            Registry::addScreen(name, [name] { return loadFromNibFile<MissingScreen>(name); });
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
        service.misbehave(unreadPath, Fault::payload({{"count", messages}, {"count_buy", bookings}}));
    }
    QString badge() {
        user.settle();
        return MainVC::installed()->tabBar().badgeValue(MainVC::MineTab);
    }
    /// What the page in front was handed, as "key=value", in order.
    QStringList handed() {
        user.settle();
        QStringList all;
        for (const auto& [key, value] : dynamic_cast<MissingScreen&>(*window.visibleViewController()).values()) {
            const auto* number = std::any_cast<int>(&value);
            const auto* text = std::any_cast<QString>(&value);
            all << (number ? key + '=' + QString::number(*number) : text ? key + '=' + *text : key);
        }
        return all;
    }

    ModelCenter& center = ModelCenter::sharedCenter();
    support::LoopbackService service;
    FakePlatform platform;
    AppDelegate app;
};

inline const Question::Texts expiryAlert{"温馨提示", "登录状态已失效，请重新登录", "取消", {"登录"}};

} // namespace mirovo
