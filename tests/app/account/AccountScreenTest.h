#pragma once

#include "app/data/ModelCenter.h"
#include "app/shell/routes/Routes.h"
#include "tests/app/support/ScreenTest.h"
#include "tests/app/support/platform/FakePlatform.h"
#include "tests/app/support/service/LoopbackService.h"

#include <QRegularExpression>

namespace mirovo {

using peers::Fault;
using peers::sample::Guest;
using peers::sample::Host;
using peers::sample::Newcomer;
using testing::ElementsAre;
using testing::IsEmpty;

/// A blank page, "ViewController", from which the account screens are opened as the app opens them.
class AccountScreenTest : public ScreenTest {
protected:
    static constexpr auto Home = "ViewController";
    static constexpr auto FreePhone = "13912345678";
    static constexpr QColor Ready{10, 82, 157};

    void openLogin() { root->presentViewController(loadScreen("Login")); }

    /// Asks for a code, and types the one that arrives at that phone.
    void enterCode(const QString& phone) {
        user.tap("captchaBtn");
        user.type("captchaField", service.lastSmsCode(phone));
    }
    void fillInRegistration() {
        user.type("phoneField", FreePhone);
        enterCode(FreePhone);
        user.type("passwordField", "secret1");
    }

    /// Closes the alert in front, and gives its title, message and button.
    QString readAlert() {
        const std::optional<Question::Texts> alert = user.question();
        if (!alert)
            return {};
        user.answer(alert->cancelButton);
        return QStringList{alert->title, alert->message, alert->cancelButton}.join('|');
    }
    /// Taps while the service takes the login for expired: nothing may happen, and nothing may keep turning.
    void expectNothingOnExpiry(const QString& path, const QString& button) {
        SCOPED_TRACE(path.toStdString());
        const auto withoutCountdown = [this] {
            return user.texts().replaceInStrings(QRegularExpression(R"(\(\d+\))"), "");
        };
        const QStringList before = withoutCountdown();
        const auto sent = service.requests(path).size();
        service.misbehave(path, Fault::expiredLogin().once());
        user.tap(button);
        EXPECT_EQ(service.requests(path).size(), sent + 1);
        EXPECT_EQ(withoutCountdown(), before);
        EXPECT_FALSE(user.isLoading());
    }
    /// The same for a request that carries no login: none can have expired, so it is refused like any other.
    void expectReasonOnExpiry(const QString& path, const QString& button) {
        SCOPED_TRACE(path.toStdString());
        service.misbehave(path, Fault::expiredLogin().once());
        user.tap(button);
        EXPECT_TRUE(readAlert().contains("登录已过期"));
    }

    Button& button(const QString& name) { return user.find<Button>(name); }
    bool isOn(const QString& name) { return button(name).isEnabled(); }
    QMap<QString, QString> lastForm(const QString& path) {
        const std::vector<peers::Request> requests = service.requests(path);
        return requests.empty() ? QMap<QString, QString>() : requests.back().form;
    }
    bool acceptsLogin(const QString& phone, const QString& password) {
        return !support::await(User::loginWithUsername(phone, password, {})).error;
    }

    ModelCenter& center = ModelCenter::sharedCenter();
    support::LoopbackService service;
    FakePlatform platform;
    ScreenPtr root = show<ViewController>();
};

} // namespace mirovo
