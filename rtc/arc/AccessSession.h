#pragma once

#include "rtc/arc/ArcAccess.h"
#include "rtc/external/src/Client/Client.h"

#include <atomic>
#include <memory>
#include <mutex>

namespace rtc::arc {

/// Owns the RPC client, and turns its statuses into the states of a sign-in. It is given all that it needs, and looks
/// up no slot and no setting.
class AccessSession : public std::enable_shared_from_this<AccessSession> {
public:
    struct Settings {
        std::string accessEntry;
        std::string appKey;
        /// The client's statuses are handled on this task.
        ZOS_TASK_ID task = ZOS_TASK_NONE;
        /// Told every change of state, under the session's lock; so it only queues the news.
        std::function<void(ARC_AC_STATE, ARC_AC_REASON)> onStateChanged;
    };

    struct Credentials {
        std::string userUri;
        std::string password;
        std::string appId;
        std::string deviceId;
        /// The bits of ARC_SESS_ID_MODE.
        uint32_t sessionIdMode = 0;
    };

    /// Null when no client can be made for the access entry.
    static std::shared_ptr<AccessSession> open(Settings settings);
    explicit AccessSession(Settings settings) : _settings(std::move(settings)) {}
    void close();

    /// The handle is never empty. After `close` the client's operations do nothing.
    const Common::Handle<Client::Client>& client() const { return _client; }
    ARC_AC_STATE state() const { return _state; }
    /// Empty while unknown. Once known, they outlast the login, up to the next sign-in.
    Common::String accountId();
    Common::String userId();

    bool signIn(const Credentials& credentials, bool force);
    bool signOut();
    void onNetworkLost();
    /// Hands a status of the client to the task. It takes no lock.
    void postStatus(int status, int reason);

private:
    void onStatusChanged(unsigned signIn, int status, int reason);
    void onConnected();
    void onFailed(int reason);
    void giveUp(ARC_AC_REASON reason);
    void publish(ARC_AC_STATE state, ARC_AC_REASON reason = ARC_REASON_NONE);

    const Settings _settings;
    Common::Handle<Client::Client> _client;

    /// Held across a change of state, with the client's part in it and the event. None of these calls back.
    std::mutex _mutex;
    std::atomic<ARC_AC_STATE> _state = ARC_AC_IDLE;
    std::atomic<unsigned> _signIns = 0;
    bool _closed = false;
    std::string _userUri;
    std::string _sessionId;
    Common::String _accountId;
    Common::String _userId;
};

} // namespace rtc::arc
