// What the client's users ask of it.
#include "rtc/external/src/Client/core/ClientI.h"

namespace Client {

Handle<Common::Application> ClientI::getApplication() {
    const Lock lock(*this);
    return application;
}

void ClientI::addScheduler(const Handle<ClientScheduler>& scheduler) {
    const Lock lock(*this);
    if (application && std::count(_schedulers.begin(), _schedulers.end(), scheduler) == 0)
        _schedulers.push_back(scheduler);
    logDebug("addScheduler:" + String(_schedulers.size()));
}

void ClientI::removeScheduler(const Handle<ClientScheduler>& scheduler) {
    const Lock lock(*this);
    std::erase(_schedulers, scheduler);
    logDebug("removeScheduler:" + String(_schedulers.size()));
}

bool ClientI::addMessageReceiver(const String& name, const Handle<MessageReceiver>& receiver) {
    const Lock lock(*this);
    const bool added = _receivers.add(name, receiver);
    if (added)
        _offlineMessages.onReceiverAdded();
    return added;
}

void ClientI::removeMessageReceiver(const String& name) {
    const Lock lock(*this);
    _receivers.remove(name);
}

void ClientI::setClientProperty(const String& name, const String& value) {
    const Lock lock(*this);
    _properties.set(name, value);
}

void ClientI::setClientPropertys(const StrStrMap& properties) {
    const Lock lock(*this);
    _properties.set(properties);
}

void ClientI::setOfflineMessagePos(long long position) {
    const Lock lock(*this);
    _offlineMessages.setPosition(position);
}

void ClientI::setKeepAlivePeriod(int seconds) {
    const Lock lock(*this);
    _keepAlive.setPeriod(seconds);
}

// A login ties a connection to its router. Begun before the connections are closed, one by password would be repeated
// on a new one and answered from the router's call cache, which ties nothing.
void ClientI::setNetworkChanged() {
    logDebug("setNetworkChanged");
    Handle<Common::Application> running;
    {
        const Lock lock(*this);
        running = application;
        _login.onNetworkChanged();
        resetBackgroundPace();
        ++_networkChanges;
    }
    if (running)
        running->closeConnections();
    {
        const Lock lock(*this);
        --_networkChanges;
        tellSchedulers(&ClientScheduler::onNetworkChanged);
    }
    refresh();
}

void ClientI::setClientBackground(bool inBackground) {
    logDebug("setClientBackground:" + String(int(inBackground)));
    {
        const Lock lock(*this);
        if (application)
            application->setMinSleep(inBackground ? BackgroundSleep : ForegroundSleep);
        background = inBackground;
        resetBackgroundPace();
    }
    if (!inBackground)
        refresh();
}

void ClientI::onNotification_end(long long position) {
    const Lock lock(*this);
    _notifications.end(position);
}

void ClientI::checkLogin() {
    const Lock lock(*this);
    if (!isConnected()) {
        hurry();
        return;
    }
    _login.checkRouter();
    _session.checkRouter();
}

void ClientI::mediaIncRef() {
    const Lock lock(*this);
    logDebug("mediaIncRef:" + String(_keepAlive.addMediaRefs(1)));
}

void ClientI::mediaDecRef() {
    const Lock lock(*this);
    logDebug("mediaDecRef:" + String(_keepAlive.addMediaRefs(-1)));
}

void ClientI::startGetConfigs() {
    logDebug("startGetConfigs");
    const Lock lock(*this);
    _provisioning.renew();
}

String ClientI::getDomainName() {
    const Lock lock(*this);
    return _provisioning.domain();
}

String ClientI::getConfig(const String& name) {
    const Lock lock(*this);
    return _provisioning.config(name);
}

Handle<ObjectAgent> ClientI::getUserEntryAgent() {
    const Lock lock(*this);
    return _provisioning.userEntryAgent();
}

void ClientI::startConnect(const String& account, const String& sessionId, const String& password) {
    logDebug("startConnect:" + account + "/" + sessionId);
    const Lock lock(*this);
    if (_closed)
        return;
    application->setCallMagic(account + "/" + sessionId);
    _login.start(account, sessionId, password);
    checkStatus();
}

void ClientI::stopConnect() {
    const Lock lock(*this);
    _login.stop();
}

bool ClientI::logout() {
    logDebug("logout");
    const Lock lock(*this);
    _requests.forget();
    _properties.forget();
    _offlineMessages.forget();
    return _login.logout();
}

bool ClientI::refresh() {
    logDebug("client refresh");
    const Lock lock(*this);
    if (_closed)
        return false;
    _requests.hurry();
    resetFailures();
    afterUnlock([running = application] { running->refresh(); });
    return hurry();
}

bool ClientI::checkRequests() {
    logDebug("checkRequests");
    {
        const Lock lock(*this);
        _requests.askAgain();
    }
    return refresh();
}

int ClientI::getStatus(int& reason) {
    const Lock lock(*this);
    reason = _login.state().reason;
    return _login.state().status;
}

String ClientI::getAccountId() {
    const Lock lock(*this);
    return _login.accountId();
}

String ClientI::getSessionId() {
    const Lock lock(*this);
    return _login.sessionId();
}

String ClientI::getUserId() {
    const Lock lock(*this);
    return _session.userId();
}

Handle<ObjectAgent> ClientI::createAgent(const String& objectId) {
    const Lock lock(*this);
    return _session.createAgent(objectId);
}

Handle<ObjectAgent> ClientI::createAgent(const Common::ObjectId& objectId) {
    const Lock lock(*this);
    return _session.createAgent(objectId);
}

void ClientI::removeAgent(const Handle<ObjectAgent>& agent) {
    const Lock lock(*this);
    _session.removeAgent(agent);
}

bool ClientI::addServer(const String& identity, const Handle<Common::ObjectServer>& server) {
    const bool added = getApplication() && _adapter->addServer(identity, server, false);
    if (added)
        logDebug("addServer success:" + identity);
    else
        logError("addServer failed:" + identity);
    return added;
}

void ClientI::removeServer(const String& identity) {
    _adapter->removeServer(identity);
    logDebug("removeServer:" + identity);
}

} // namespace Client
