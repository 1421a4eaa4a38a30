#pragma once

#include "rtc/mtc/MtcLogin.h"
#include "rtc/src/notify/NotificationCenter.h"
#include "rtc/src/zos/OwnedTimer.h"

namespace rtc::mtc {

/// The login as the app sees it. It opens and starts a client, makes attempts (the account is created, then signed
/// in), and closes the client when the login is over. It is also the bridge through which every notification of the
/// stack passes on its way to the app: it keeps those that steer the login, and posts its own four in their place.
class Login : public std::enable_shared_from_this<Login> {
public:
    MtcLoginState state() const { return _state; }

    int login(const std::string& userName, const MtcLoginParameters& parameters);
    int logout();

    void onNotification(const Notification& notification);
    /// There is a network again, or another one.
    void onNetworkChanged();

private:
    void startAttempt();
    void signIn();
    void onLoggedIn();
    void onAttemptFailed(const Notification& failure);
    /// Closes the client in a later turn of the main thread, and then posts the outcome.
    void finish(Notification outcome);
    void close(const Notification& outcome);

    MtcLoginState _state = MtcLoginState::Idle;
    bool _takesOver = true;
    /// During the attempt under way, which is then worth repeating at once if it fails.
    bool _networkChanged = false;
    /// From `finish` to `close`. Whatever an attempt still answers meanwhile is dropped.
    bool _isFinishing = false;
    OwnedTimer _failureTimer;
};

} // namespace rtc::mtc
