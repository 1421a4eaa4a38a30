#pragma once

#include "app/shell/launch/RemoteNotifications.h"
#include "app/shell/launch/StackLogin.h"
#include "app/shell/launch/UnreadCounts.h"
#include "app/shell/meeting/RoomBar.h"
#include "app/shell/platform/Device.h"
#include "app/shell/platform/LaunchOptions.h"

namespace mirovo {

class MainVC;
class User;
class ViewController;

/// Starts the app in the key window, and from then on answers the events that concern the whole of it.
class AppDelegate {
public:
    /// Shows the launch screen.
    AppDelegate();

    /// False when the real-time stack can't start; nothing else has been done then.
    bool didFinishLaunching(const std::optional<LaunchOptions>& options = {});

private:
    void listenAudioSessionInterruption();
    void setupTheThird();
    void setupUI();

    void showWelcomeView();
    void showMainView();
    /// Fetches the profile of a stored login, again and again until the service answers.
    void restore(const Ref<User>& stored);
    void finishRestore(const User& user);
    /// Shows the tabs, unless they are there already.
    void endLaunch();
    void showIndexView();

    void observeLoginSignal();
    void observeDevice();
    void askToLogInAgain();
    void presentLogin(const std::shared_ptr<ViewController>& login);
    void didEnterBackground();
    void willEnterForeground();
    void didBecomeActive();

    /// Runs `move` on the tab screen: now, or when that comes.
    void goInTabs(std::function<void(MainVC&)> move);

    StackLogin _stackLogin;
    UnreadCounts _unread;
    RoomBar _roomBar;
    RemoteNotifications _notifications{_unread};

    /// While the alert about an expired login waits for its answer.
    bool _isProgress = false;
    std::function<void(MainVC&)> _waitingMove;
    std::weak_ptr<ViewController> _login;
    Disposable _restore;
    Disposable _keepAlive;
    DisposeBag _bag;
};

} // namespace mirovo
