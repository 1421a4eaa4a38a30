#include "app/shell/launch/AppDelegate.h"

#include "app/base/Settings.h"
#include "app/data/ModelCenter.h"
#include "app/data/StoredLogin.h"
#include "app/data/User.h"
#include "app/shell/city/CityManager.h"
#include "app/shell/launch/LaunchVC.h"
#include "app/shell/launch/MainVC.h"
#include "app/shell/launch/WelcomeVC.h"
#include "app/shell/platform/Analytics.h"
#include "app/shell/platform/ClientApi.h"
#include "app/shell/platform/MediaDevices.h"
#include "app/shell/platform/SinaWeiboClass.h"
#include "app/shell/platform/WeChatClass.h"
#include "app/ui/Screen.h"
#include "app/ui/screens/AnimationFactory.h"

#include <QCoreApplication>

namespace mirovo {

namespace {

constexpr auto KeepAlivePeriod = 600s;
/// A bad network may keep the profile of a stored login back for a minute. The tabs can do without it.
constexpr auto LongestLaunch = 5s;
constexpr auto RestorePause = 10s;

bool isComplete(const User& user) {
    return !user.nickName().isEmpty() && !user.city().isEmpty() && !user.avatar().isEmpty() && user.sex().isSet();
}

ScreenPtr inNavigation(const QString& screenName) {
    return std::make_shared<NavigationController>(loadScreen(screenName));
}

/// After the background, and when the user comes back from another window.
Signal<Unit> returnsToApp() {
    return Device::shared()
        .state.signal()
        .map([](Device::State state) { return state == Device::State::Active; })
        .distinct()
        .skip(1)
        .filter([](bool active) { return active; })
        .toUnit();
}

bool handleOpenURL(const QUrl& url) {
    return WeChatClass::shared().handleOpenURL(url) || SinaWeiboClass::shared().handleOpenURL(url);
}

} // namespace

AppDelegate::AppDelegate() {
    keyWindow().setRootViewController(loadFromNibFile<LaunchVC>());
}

bool AppDelegate::didFinishLaunching(const std::optional<LaunchOptions>& options) {
    MediaDevices::shared().initAudio();
    MediaDevices::shared().initVideo();
    if (!ClientApi::shared().init(Settings::value(Settings::RtcAppKey)))
        return false;
    ClientApi::shared().initLoginManager();
    listenAudioSessionInterruption();
    setupTheThird();
    _notifications.start(options);
    setupUI();
    observeDevice();
    CityManager::sharedManager().getCityList();

    if (User::isShownWelcome())
        showMainView();
    else
        showWelcomeView();
    return true;
}

void AppDelegate::listenAudioSessionInterruption() {
    MediaDevices::shared().interruptions().subscribe(_bag, [this](MediaDevices::Interruption interruption) {
        if (interruption != MediaDevices::Interruption::Ended)
            return;
        MainQueue::post(_bag, [] {
            MediaDevices::shared().setCategoryPlayAndRecord();
            MediaDevices::shared().overrideOutputToSpeaker(true);
        });
    });
}

void AppDelegate::setupTheThird() {
    WeChatClass::shared().registerApp(Settings::value(Settings::WeChatAppId));
    SinaWeiboClass::shared().registerApp(Settings::value(Settings::WeiboAppKey));
    Analytics::shared().setAppVersion(QCoreApplication::applicationVersion());
    Analytics::shared().start(Settings::value(Settings::AnalyticsAppKey));
}

void AppDelegate::setupUI() {
    NavigationController::statusBarStyle = StatusBarStyle::LightContent;
    ViewController::setAnimationFactory(std::make_shared<AnimationFactory>());
    observeLoginSignal();
}

void AppDelegate::showWelcomeView() {
    keyWindow().setRootViewController(loadFromNibFile<WelcomeVC>());
}

void AppDelegate::showMainView() {
    User::setShownWelcome();
    const Ref<User> stored = StoredLogin::load();
    if (!stored)
        return showIndexView();
    ModelCenter::sharedCenter().setLoginUser(stored);
    restore(stored);
    MainQueue::after(_bag, LongestLaunch, [this] { endLaunch(); });
}

void AppDelegate::restore(const Ref<User>& stored) {
    const auto failed = [this, stored](const Error& error) {
        endLaunch();
        // The real-time stack logs in with the profile, so without one the first entry into a meeting would fail.
        // It is asked for again only where no answer has come: one without a profile might come for ever.
        const auto again = [this, stored] { restore(stored); };
        if (error.isTemporary())
            _restore = MainQueue::after(RestorePause, again);
        else if (error.isUnanswered())
            // A network may refuse everything until the user has signed in to it, which is done in a browser.
            _restore = returnsToApp().first().listen(again);
    };
    const auto isAnother = [stored](const Ref<User>& user) { return user != stored; };
    _restore = stored->userInfo()
                   .takeUntil(ModelCenter::sharedCenter().followLoginUser().filter(isAnother))
                   .listen([this](const Ref<User>& user) { finishRestore(*user); }, failed);
}

// Once the user has the tabs, the form for the profile would lie over a payment or a room. The next start has it.
void AppDelegate::finishRestore(const User& user) {
    const bool isLaunching = !MainVC::installed();
    endLaunch();
    if (isLaunching && !isComplete(user))
        ModelCenter::sharedCenter().perfectinformationCommand.send();
}

void AppDelegate::endLaunch() {
    if (!MainVC::installed())
        showIndexView();
}

void AppDelegate::showIndexView() {
    const auto tabs = loadFromNibFile<MainVC>();
    keyWindow().setRootViewController(tabs);
    _unread.refreshMessages();
    if (const auto move = std::exchange(_waitingMove, {}))
        move(*tabs);
}

void AppDelegate::goInTabs(std::function<void(MainVC&)> move) {
    if (MainVC* tabs = MainVC::installed())
        move(*tabs);
    else
        _waitingMove = std::move(move);
}

void AppDelegate::observeLoginSignal() {
    ModelCenter& center = ModelCenter::sharedCenter();
    center.welcomeSignal.subscribe(_bag, [this] { showMainView(); });
    center.loginSignal.subscribe(_bag, [this](bool loggedIn) { loggedIn ? _unread.refreshAll() : _unread.clear(); });
    center.needLoginSignal.subscribe(_bag, [this](ViewController* asking) {
        if (asking)
            presentLogin(loadScreen("Login"));
    });
    center.perfectinformationCommand.subscribe(_bag, [] { keyWindow().present(inNavigation("PerfectInformationVC")); });
    center.unreadMessagesSignal.subscribe(_bag, &UnreadCounts::showBadges);
    center.touchHostSignal.subscribe(_bag, [this] { goInTabs(&MainVC::showMeetings); });
    center.tokenInvalidSignal.subscribe(_bag, [this] { askToLogInAgain(); });
    center.conferenceProgressSignal.subscribe(_bag, [this](ConferenceProgress progress) { _roomBar.follow(progress); });
}

void AppDelegate::observeDevice() {
    Device& device = Device::shared();
    _notifications.followed().subscribe(_bag, [this] { goInTabs(&MainVC::pushMessage); });
    device.openedUrls.subscribe(_bag, &handleOpenURL);
    device.state.signal()
        .map([](Device::State state) { return state == Device::State::Background; })
        .distinct()
        .skip(1)
        .subscribe(_bag, [this](bool background) { background ? didEnterBackground() : willEnterForeground(); });
    returnsToApp().subscribe(_bag, [this] { didBecomeActive(); });
}

// The stack stays logged in, so that a meeting under way goes on.
void AppDelegate::askToLogInAgain() {
    if (std::exchange(_isProgress, true))
        return;
    // A restore that ends this way has nothing more to say, and would leave the user on the launch screen.
    if (!_restore.isDisposed())
        endLaunch();
    ModelCenter& center = ModelCenter::sharedCenter();
    const auto answered = [this, &center, expired = center.loginUser()](int button) {
        _isProgress = false;
        // A sign-in may have been under way.
        if (center.hasNewLoginSince(expired))
            return;
        StoredLogin::clear();
        center.setLoginUser(nullptr);
        if (button != 1)
            return center.loginSignal.send(false);
        // The user may close the sign-in, and is a visitor then.
        _unread.clear();
        presentLogin(inNavigation("LoginVC"));
    };
    Alert::ask({"温馨提示", "登录状态已失效，请重新登录", "取消", {"登录"}}).subscribe(_bag, answered);
}

// A second one would still stand there when the user has signed in through the first.
void AppDelegate::presentLogin(const ScreenPtr& login) {
    if (const ScreenPtr shown = _login.lock(); shown && shown == keyWindow().presentedViewController())
        return;
    _login = login;
    keyWindow().present(login);
}

void AppDelegate::didEnterBackground() {
    _keepAlive = MainQueue::every(KeepAlivePeriod, [] { ClientApi::shared().refresh(); });
}

void AppDelegate::willEnterForeground() {
    _keepAlive.dispose();
    MainQueue::post(_bag, [] { ClientApi::shared().refresh(); });
}

void AppDelegate::didBecomeActive() {
    if (!MainVC::installed())
        return;
    if (ModelCenter::sharedCenter().loginUser())
        _unread.refreshAll();
    else
        Device::shared().iconBadgeNumber = 0;
}

} // namespace mirovo
