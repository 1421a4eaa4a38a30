#pragma once

#include "Common/Containers.h"
#include "Common/Handle.h"
#include "Common/Stream.h"
#include "Common/String.h"
#include "rtc/external/src/Client/media/SessionHost.h"

#include <functional>

namespace Common {
class ObjectServer;
struct ObjectId;
} // namespace Common

namespace Client {

enum Status : int {
    StatusIdle = 0, ///< not logged in
    StatusConnecting = 1,
    StatusConnected = 2,
    StatusDisconnected = 3, ///< by the server: another device has taken the login over
    StatusLoggedOut = 4,
    StatusFailed = 5, ///< the only status with a reason
};

/// Why provisioning or a login failed.
enum Reason : int {
    ReasonNone = 0,
    ReasonNetwork = 1, ///< no answer; for a login also any failure that has no reason of its own
    ReasonAppKey = 2,  ///< provisioning only
    ReasonDomain = 3,
    ReasonAccount = 4, ///< or its password
    ReasonAnotherDevice = 5,
    ReasonLogoutFailed = 6,
    ReasonServerBusy = 7,
    ReasonOther = 8, ///< provisioning only
};

/// Called on the framework's threads, or inside `refresh` and what implies it, with no lock of the client held.
class ClientListener : public virtual Common::Shared {
public:
    /// The status is polled every 50 ms, so one that lasts less long may not be reported.
    virtual void onStatusChanged(int /*status*/, int /*reason*/) {}
    /// `result` is a Reason.
    virtual void onGetConfigsResult(bool /*ok*/, int /*result*/) {}
    /// The socket of the login connection, for a platform that keeps it open in the background.
    virtual bool onVoipSocketOpened(int /*socket*/) { return true; }
    virtual void onVoipSocketClosed(int /*socket*/) {}
    /// The cloud has announced requests.
    virtual void onMoreRequest() {}
    /// To be stored, and given back with `setOfflineMessagePos` after a restart.
    virtual void onOfflineMessagePosChanged(long long /*position*/) {}
    /// True acknowledges the notification at once; otherwise `onNotification_end` does, within 30 seconds.
    virtual bool onNotification_begin(long long /*position*/, const Common::StrStrMap& /*params*/) { return true; }
    /// The client itself never calls this.
    virtual void onConfigsChanged() {}
};

/// Called with no lock of the client held, on a processor thread or inside `addMessageReceiver`.
class MessageReceiver : public virtual Common::Shared {
public:
    virtual void onOnlineMessage(const Common::String& name, const Common::StrStrMap& params,
                                 const Common::Stream& data) = 0;
    virtual void onOfflineMessage(const Common::String& name, const Common::StrStrMap& params,
                                  const Common::Stream& data) = 0;
};

/// The device's presence in the cloud: it provisions itself, logs in and stays so, and brings the cloud's requests and
/// messages to their servers and receivers. Any thread may use it. It lives until `close`.
class Client : public SessionHost {
public:
    /// Without an application it makes and owns one. Empty when `accessEntry` is no object id.
    static Common::Handle<Client> create(const Common::String& accessEntry, const Common::String& appKey,
                                         const Common::Handle<ClientListener>& listener,
                                         const Common::Handle<Common::Application>& application = {});

    /// For a message name, the names below a prefix ("chat.*") or all ("*"); the nearest one gets a message. Stored
    /// ones that came before it are handed over at once. False when the name is taken.
    virtual bool addMessageReceiver(const Common::String& name, const Common::Handle<MessageReceiver>& receiver) = 0;
    virtual void removeMessageReceiver(const Common::String& name) = 0;
    /// Properties travel with a login and are published when they change. "ClientId" names this installation instead.
    virtual void setClientProperty(const Common::String& name, const Common::String& value) = 0;
    virtual void setClientPropertys(const Common::StrStrMap& properties) = 0;
    /// Sets the position of the next offline message to read.
    virtual void setOfflineMessagePos(long long position) = 0;
    /// How long the cloud may give no sign of life before the client logs in again: 60 to 600 seconds.
    virtual void setKeepAlivePeriod(int seconds) = 0;
    /// Closes every connection, logs in again, and refreshes.
    virtual void setNetworkChanged() = 0;
    /// Everything is slower in the background. Coming to the foreground refreshes.
    virtual void setClientBackground(bool background) = 0;
    virtual void onNotification_end(long long position) = 0;

    /// Fetches the provisioning again. The first fetch starts by itself.
    virtual void startGetConfigs() = 0;
    virtual Common::String getDomainName() = 0;
    virtual Common::String getConfig(const Common::String& name) = 0;
    /// Works without a login; empty until provisioning has named the user entry.
    virtual Common::Handle<Common::ObjectAgent> getUserEntryAgent() = 0;

    /// Logs in as soon as the routers are known, and again whenever the login is lost.
    virtual void startConnect(const Common::String& account, const Common::String& sessionId,
                              const Common::String& password) = 0;
    /// Gives the login up without telling the cloud.
    virtual void stopConnect() = 0;
    /// True when the request was sent; the outcome arrives as a status.
    virtual bool logout() = 0;
    /// Cuts short the wait of a provisioning or login that failed for want of an answer, and tells whether that
    /// applied. It runs the tick on this thread: hold no lock that the listener or a scheduler takes.
    virtual bool refresh() = 0;
    /// Asks for relayed requests although none was announced, and refreshes.
    virtual bool checkRequests() = 0;
    /// Ends the client, and waits until its own application has shut down, unless it is called from a call-back
    /// of the framework. Hold no lock that a call-back takes. Afterwards every operation does nothing or fails.
    virtual void close() = 0;

    virtual int getStatus(int& reason) = 0;
    /// "[account@domain]", from the first login attempt on.
    virtual Common::String getAccountId() = 0;
    virtual Common::String getSessionId() = 0;
    virtual Common::String getUserId() = 0;

    /// An agent that talks through the session router with the current token, whenever there is a login. The client
    /// keeps it until `removeAgent`. Empty for an invalid id.
    virtual Common::Handle<Common::ObjectAgent> createAgent(const Common::ObjectId& objectId) = 0;
    using SessionHost::createAgent;
    /// Serves the requests that the cloud relays for `identity`.
    virtual bool addServer(const Common::String& identity, const Common::Handle<Common::ObjectServer>& server) = 0;
    virtual void removeServer(const Common::String& identity) = 0;
};

/// Gets the framework's log lines once a client exists, on the thread that logs. One for the process; empty removes it.
using LogSink = std::function<void(bool isError, const Common::String& text)>;
void setLogSink(LogSink sink);

} // namespace Client
