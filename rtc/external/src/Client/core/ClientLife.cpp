// How a client comes and goes, and what it does on every tick in between.
#include "Common/Thread.h"
#include "rtc/external/src/Client/core/ClientI.h"
#include "rtc/external/src/Client/core/LogSink.h"
#include "rtc/src/toolbox/Setting.h"

namespace Client {
namespace {

constexpr int AdapterPublishDelay = 6000;
constexpr int ShutdownPoll = 10;
constexpr const char* MessageReceiverIdentity = "MessageReceiver";

void configureLog(Common::Application& application) {
    application.setConfig("global.Log.Level", "3");
    // The dumps of calls would show tokens and passwords; whoever debugs may switch them on.
    for (const char* key : {"global.Log.Verbose.ServerCall", "global.Log.Verbose.AgentCall"}) {
        if (String value; !application.getConfig(key, value))
            application.setConfig(key, "0");
    }
}

void shutDown(Common::Application& application) {
    application.shutdown();
    while (!Common::FrameworkWork::isUnderWay() && !application.isShutdown())
        Common::sleep(ShutdownPoll);
}

} // namespace

Handle<Client> Client::create(const String& accessEntry, const String& appKey, const Handle<ClientListener>& listener,
                              const Handle<Common::Application>& shared) {
    const Handle<Common::Application> application = shared ? shared : Common::Application::create("Client");
    if (!application)
        return nullptr;
    configureLog(*application);
    if (const std::string maps = rtc::setting("rtc.host_maps"); !maps.empty())
        application->setConfig("global.Network.HostMaps", maps);
    forwardLogToSink();
    if (!shared && !application->activate())
        return nullptr;
    try {
        const auto client = Common::makeHandle<ClientI>(accessEntry, appKey, listener, application, !shared);
        client->start();
        return client;
    } catch (const Common::Exception& failure) {
        logError("create failed:" + failure.reason());
        if (!shared)
            shutDown(*application);
        return nullptr;
    }
}

ClientI::ClientI(const String& accessEntry, const String& appKey, const Handle<ClientListener>& listener,
                 const Handle<Common::Application>& application, bool ownsApplication)
    : ClientCore(application, listener), _ownApplication(ownsApplication ? application : nullptr),
      _adapter(application->createClientAdapter()), _provisioning(*this, accessEntry, appKey) {}

void ClientI::start() {
    _adapter->addServer(MessageReceiverIdentity, this, false);
    getApplication()->addScheduler(this);
}

void ClientI::close() {
    logDebug("close");
    Handle<Common::Application> running;
    {
        const Lock lock(*this);
        if (!std::exchange(_closed, true))
            running = application;
    }
    if (_ownApplication)
        return shutDown(*_ownApplication);
    if (running) {
        running->removeScheduler(this);
        onDeactivate();
        onShutdown();
    }
}

bool ClientI::onActivate() {
    logDebug("client onActivate");
    return _adapter->activate(AdapterPublishDelay);
}

void ClientI::onDeactivate() {
    logDebug("client onDeactivate");
    const Lock lock(*this);
    _login.stop();
    _provisioning.cancel();
    afterUnlock([adapter = _adapter] { adapter->deactivate(); });
}

void ClientI::onShutdown() {
    logDebug("client onShutdown");
    _adapter->removeServer(MessageReceiverIdentity);
    const Lock lock(*this);
    _closed = true;
    tellSchedulers(&ClientScheduler::onClientShutdown);
    _schedulers.clear();
    _session.removeAgents();
    _receivers.clear();
    afterUnlock([application = std::move(application), listener = std::move(listener)] {});
}

void ClientI::onSchd() {
    const Lock lock(*this);
    if (_closed)
        return;
    checkStatus();
    _notifications.expire();
    _refusedCalls.expire();
    reportChanges();
    tellSchedulers(&ClientScheduler::onSchd);
}

void ClientI::checkStatus() {
    if (_closed || _networkChanges > 0)
        return;
    _provisioning.check();
    _login.check();
    _requests.check();
    _session.checkConnection();
    if (!_login.checkConnection())
        return;
    _refusedCalls.repeat();
    _properties.check();
    _keepAlive.check({_session.router(), _login.agent()});
    if (!background)
        _offlineMessages.check();
}

void ClientI::reportChanges() {
    if (const std::optional<Reason> outcome = _provisioning.takeOutcome())
        tellListener([outcome](ClientListener& told) { told.onGetConfigsResult(outcome == ReasonNone, *outcome); });

    if (const std::optional<Login::State> change = _login.takeChange()) {
        const int status = change->status;
        int reason = change->reason;
        logDebug("Client status changed:" + String(status) + ":" + String(reason));
        tellListener([=](ClientListener& told) { told.onStatusChanged(status, reason); });
        tellSchedulers([=](ClientScheduler& told) mutable { told.onStatusChanged(status, reason); });
    }
}

void ClientI::tellSchedulers(const std::function<void(ClientScheduler&)>& tell) {
    for (const Handle<ClientScheduler>& scheduler : _schedulers)
        afterUnlock([scheduler, tell] { tell(*scheduler); });
}

void ClientI::onLoggedIn(long long requestPosition) {
    resetFailures();
    _requests.updatePosition(requestPosition);
}

void ClientI::onSessionCleared() {
    _notifications.clear();
    _refusedCalls.giveUp();
    _requests.cancel();
    _properties.cancel();
    _offlineMessages.cancel();
}

void ClientI::resetFailures() {
    _requests.resetFailures();
    _properties.resetFailures();
    _offlineMessages.resetFailures();
}

void ClientI::resetBackgroundPace() {
    _provisioning.resetBackgroundPace();
    _login.resetBackgroundPace();
    _requests.resetBackgroundPace();
}

bool ClientI::hurry() {
    const bool provisioning = _provisioning.hurry();
    return _login.hurry() || provisioning;
}

} // namespace Client
