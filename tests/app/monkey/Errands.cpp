#include "tests/app/monkey/Errands.h"

#include "app/base/HttpClient.h"
#include "app/rooms/conference/DeviceManager.h"
#include "app/shell/launch/MainVC.h"
#include "app/shell/routes/Slots.h"
#include "app/ui/containers/NavigationController.h"
#include "rtc/media/devices/video/MdlVideo.h"
#include "tests/app/monkey/Journal.h"
#include "tests/app/monkey/Scene.h"
#include "tests/app/support/driver/Sight.h"
#include "tests/support/Eventually.h"

#include <QDeadlineTimer>
#include <QThread>

namespace mirovo::monkey {

namespace {

/// Longer than the stack's time-outs, which run on real time. It ends a hang, and measures nothing.
constexpr auto Patience = 90s;
/// For so long the app's clock stands, so that its time-outs don't overtake an answer that is on its way.
constexpr auto Grace = 2s;
/// Random taps stack screens up, but not nearly so many.
constexpr int LongestWayHome = 300;

bool areDevicesOn() {
    return DeviceManager::sharedInstance().isOpeningAudioInput() || Mdl_VideoCaptureIsStarted(MdlVideoFrontCamera) ||
           Mdl_VideoCaptureIsStarted(MdlVideoBackCamera);
}

} // namespace

void Errands::await(const std::function<bool()>& condition, const QString& what) {
    const QDeadlineTimer grace(Grace);
    const QDeadlineTimer deadline(Patience);
    for (runPosted(); !condition(); QThread::msleep(2)) {
        if (deadline.hasExpired())
            fail("waited in vain for " + what);
        _hand.pass(Animation::anyRunning() || grace.hasExpired() ? 400ms : 0ms);
    }
}

void Errands::fail(const QString& what) {
    if (const QString folder = qEnvironmentVariable("MIROVO_SHOTS"); !folder.isEmpty())
        _window.grab().save(folder + "/dead-end.png");
    throw DeadEnd((what + " at " + Scene(_window).place + ": " + sight::textsIn(_window).join(" | ")).toStdString());
}

void Errands::attempt(const QString& name, const std::function<void()>& steps) {
    journal::note("errand: " + name);
    try {
        steps();
    } catch (const DriverError& error) {
        journal::note(QString("  came to nothing: ") + error.what());
    }
    awaitRest();
}

void Errands::awaitAnswers() {
    runPosted();
    if (!support::eventually([] { return requestsInFlight() == 0; }, runPosted))
        fail("waited in vain for the answers");
}

void Errands::awaitRest() {
    _world.service.behave();
    const auto isAtRest = [this] {
        return requestsInFlight() == 0 && !Animation::anyRunning() && (Question::current() || !showsSpinner(_window));
    };
    await(isAtRest, "the app to come to rest");
}

bool Errands::isHome() const {
    const ScreenPtr screen = _window.visibleViewController();
    return MainVC::installed() && !_window.presentedViewController() && Scene(_window).place == screen->className() &&
           screen->navigationController()->viewControllers().size() == 1;
}

void Errands::goHome() {
    awaitRest();
    QString lastPlace;
    for (int steps = 0; !isHome() || ModelCenter::sharedCenter().currentRoom(); ++steps) {
        if (steps == LongestWayHome)
            fail("no way home");
        const QString place = Scene(_window).place;
        // A question that has come unasked takes no tap at first.
        _hand.pass(ReactionTime);
        stepHomewards(std::exchange(lastPlace, place) == place && _dice.oneIn(3));
        awaitRest();
    }
    await([] { return !areDevicesOn(); }, "the camera and the microphone to go off, with no room to be seen");
}

void Errands::stepHomewards(bool isStuck) {
    const Scene scene(_window);
    if (scene.place == "PerfectInformationVC")
        return completeProfile();
    if (isHome())
        return attempt("leave the minimised room", [this] { _user.tap("退出"); });
    if (isStuck && (scene.targets.empty() || _dice.oneIn(2))) {
        // Some overlays have no button, and go at a tap.
        journal::note("  going home, tap near the top of " + scene.place);
        return _hand.tap({_window.width() / 2, _window.height() / 6});
    }
    if ((isStuck || scene.place != scene.screen) && !scene.targets.empty()) {
        const Target target = _dice.among(scene.targets);
        journal::note("  going home, tap " + target.key);
        return _hand.tap(target.area.center());
    }
    journal::note("  going home, back from " + scene.place);
    _hand.goBack();
}

void Errands::completeProfile() {
    attempt("complete the profile", [this] {
        _user.tap("cameraBtn");
        _user.answer("从手机相册选择");
        _user.tap("确定");
        _user.type("nickField", "周可可");
        _user.tap("sexButton");
        _user.answer("女");
        _user.tap("residenceButton");
        _user.tap("确定");
        _user.tap("completeBtn");
    });
}

void Errands::signIn(const QString& userId) {
    awaitRest();
    // Signing in where the app has asked for it leaves the screens below, and a meeting, as they are.
    const bool isAsked = Scene(_window).place == "LoginVC";
    if (!isAsked)
        goHome();
    attempt("sign in as " + userId, [&] {
        if (!isAsked) {
            openTab("我的");
            if (ModelCenter::sharedCenter().loginUser()) {
                _user.scrollTo("设置");
                _user.tap("设置");
                _user.scrollTo("退出登录");
                _user.tap("退出登录");
                _user.answer("是的");
            }
            _user.tap("loginBtn");
        }
        _user.type("phoneTextField", _world.telephoneOf(userId));
        _user.type("passwordTextField", _world.passwordOf(userId));
        _user.tap("loginBtn");
    });
}

// Each tab keeps the screens that were left open in it.
void Errands::openTab(const QString& title) {
    _user.tap(title);
    goHome();
}

void Errands::enterARoom() {
    goHome();
    _world.service.addMeetingsDueNow();
    const int row = _dice.between(0, 2);
    const auto enter = [&] {
        openTab("首页");
        _user.tap("我的Mirovo");
        _user.pullToRefresh();
        _user.scrollTo("进入聊天室");
        _user.tap("进入聊天室", row);
    };
    attempt("enter a room", enter);
    _counterpart.follow();
    if (!Question::current())
        return;
    goHome();
    attempt("enter it again", enter);
}

} // namespace mirovo::monkey
