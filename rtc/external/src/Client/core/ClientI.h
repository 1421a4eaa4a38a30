#pragma once

#include "rtc/external/src/Client/ClientServers.h"
#include "rtc/external/src/Client/core/Login.h"
#include "rtc/external/src/Client/core/Notifications.h"
#include "rtc/external/src/Client/core/OfflineMessages.h"
#include "rtc/external/src/Client/core/RefusedCalls.h"
#include "rtc/external/src/Client/core/RelayedRequests.h"

namespace Client {

/// Puts the parts together. Every way into the client starts here, or in the completion of a call, and takes the lock.
class ClientI final : public Client,
                      public ClientCore,
                      public Common::AppScheduler,
                      public Common::Serves<ClientServer, MessageReceiverServer>,
                      private Login::Listener {
public:
    /// Registers nothing yet, so it may throw: when `accessEntry` is no object id.
    ClientI(const String& accessEntry, const String& appKey, const Handle<ClientListener>& listener,
            const Handle<Common::Application>& application, bool ownsApplication);
    void start();

    // Client (ClientI.cpp)
    Handle<Common::Application> getApplication() override;
    void addScheduler(const Handle<ClientScheduler>& scheduler) override;
    void removeScheduler(const Handle<ClientScheduler>& scheduler) override;
    bool addMessageReceiver(const String& name, const Handle<MessageReceiver>& receiver) override;
    void removeMessageReceiver(const String& name) override;
    void setClientProperty(const String& name, const String& value) override;
    void setClientPropertys(const StrStrMap& properties) override;
    void setOfflineMessagePos(long long position) override;
    void setKeepAlivePeriod(int seconds) override;
    void setNetworkChanged() override;
    void setClientBackground(bool inBackground) override;
    void onNotification_end(long long position) override;
    void checkLogin() override;
    void mediaIncRef() override;
    void mediaDecRef() override;
    void startGetConfigs() override;
    String getDomainName() override;
    String getConfig(const String& name) override;
    Handle<ObjectAgent> getUserEntryAgent() override;
    void startConnect(const String& account, const String& sessionId, const String& password) override;
    void stopConnect() override;
    bool logout() override;
    bool refresh() override;
    bool checkRequests() override;
    void close() override;
    int getStatus(int& reason) override;
    String getAccountId() override;
    String getSessionId() override;
    String getUserId() override;
    Handle<ObjectAgent> createAgent(const String& objectId) override;
    Handle<ObjectAgent> createAgent(const Common::ObjectId& objectId) override;
    void removeAgent(const Handle<ObjectAgent>& agent) override;
    bool addServer(const String& identity, const Handle<Common::ObjectServer>& server) override;
    void removeServer(const String& identity) override;

    /// The framework's least sleep, in ms.
    static constexpr int ForegroundSleep = 10;
    static constexpr int BackgroundSleep = 100;

private:
    using Call = Handle<Common::ServerCall>;

    // The client's life and its tick (ClientLife.cpp)
    bool onActivate() override;
    void onDeactivate() override;
    void onShutdown() override;
    void onSchd() override;
    void checkStatus() override;
    void reportChanges();
    void tellSchedulers(const std::function<void(ClientScheduler&)>& tell);
    bool isConnected() const override { return _login.isConnected(); }
    void dropLogin() override { _login.drop(); }
    void onLoggedIn(long long requestPosition) override;
    void onSessionCleared() override;
    void resetFailures();
    void resetBackgroundPace();
    bool hurry();

    // What its agents and the cloud tell it (ClientCallbacks.cpp)
    void onSendRequest(const Handle<ObjectAgent>& agent, const String& command) override;
    void onChangeConnection(const Handle<ObjectAgent>& agent, const Handle<Common::Connection>& connection) override;
    bool onFailure(const Handle<ObjectAgent>& agent, const Handle<Common::FailedCall>& call) override;
    bool disconnect(const Call& call, const String& clientId) override;
    bool checkAlive(const Call& call) override;
    void moreRequest_begin(const Call& call, const long long& position, const StrStrMap& params) override;
    bool acknowledge(const Call& call, long long position, const StrStrMap& params);
    bool recvOnlineMessage(const Call& call, const String& name, const StrStrMap& params, const Stream& data) override;
    bool moreOfflineMessages(const Call& call, const long long& position) override;

    const Handle<Common::Application> _ownApplication; ///< empty for one that is shared
    const Handle<Common::Adapter> _adapter;
    bool _closed = false;
    int _networkChanges = 0; ///< under way
    std::vector<Handle<ClientScheduler>> _schedulers;

    Provisioning _provisioning;
    AccountSession _session{*this};
    Properties _properties{*this, _session};
    KeepAlive _keepAlive{*this};
    Login _login{*this, *this, _provisioning, _session, _properties, _keepAlive};
    RelayedRequests _requests{*this, _session, _adapter, [this] { _login.startOver(); }};
    RefusedCalls _refusedCalls{*this, _session};
    Notifications _notifications{*this};
    MessageReceivers _receivers{*this};
    OfflineMessages _offlineMessages{*this, _session, _receivers};
};

} // namespace Client
