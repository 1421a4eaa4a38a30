// How an application is put together, and what it answers. Its threads are in ApplicationLife.cpp.
#include "rtc/src/Common/runtime/application/ApplicationI.h"

#include "Common/Log.h"
#include "Common/Net.h"
#include "Common/ObjectAgent.h"
#include "Common/Time.h"
#include "rtc/src/Common/runtime/adapters/AdapterI.h"
#include "rtc/src/Common/runtime/adapters/AdapterManagerI.h"
#include "rtc/src/Common/runtime/agents/AgentManagerI.h"
#include "rtc/src/Common/runtime/application/ConfigServerClient.h"
#include "rtc/src/Common/runtime/application/Settings.h"
#include "rtc/src/Common/runtime/evictors/EvictorManagerI.h"
#include "rtc/src/Common/runtime/locating/LocateManagerI.h"
#include "rtc/src/Common/runtime/replicas/ReplicaManagerI.h"
#include "rtc/src/Common/runtime/text/DispatcherManagerI.h"
#include "rtc/src/Common/transport/AppContext.h"
#include "rtc/src/Common/transport/ConnectionI.h"
#include "rtc/src/Common/transport/ConnectionManagerI.h"
#include "rtc/src/Common/transport/EventManagerI.h"

namespace Common {
namespace {

constexpr int MaxReplicas = 64;

bool handOut(const std::optional<String>& found, String& value) {
    if (found)
        value = *found;
    return found.has_value();
}

bool asInt(bool found, const String& text, int& value) {
    if (found)
        value = text.toInt(0);
    return found;
}

} // namespace

Handle<Application> Application::create(const String& name, const StrStrMap& config, int groupCount, int groupIndex,
                                        const String& configFile, const Handle<NetDriver>& driver) {
    try {
        return makeHandle<ApplicationI>(makeHandle<AppContext>(name, config, groupCount, groupIndex), configFile,
                                        driver);
    } catch (const std::exception&) {
        return nullptr;
    }
}

ApplicationI::ApplicationI(const Handle<AppContext>& context, const String& configFile, const Handle<NetDriver>& driver)
    : _context(context), _ownsDriver(!driver), _configFile(configFile) {
    setLogPrefix(context->fullName);
    if (loadConfig())
        applyLogConfig(*context);
    const std::optional<String> configServer = context->config.find("Config.Server");
    if (configServer)
        ConfigServerClient::readCache(*context);
    context->cloudId = context->config.text("CloudId");
    context->statistics.set("Common.Build", __DATE__ "/" __TIME__);
    context->statistics.set("Common.Startup", formatTime("%04d/%02d/%02d %02d:%02d:%02d:%03d", getCurTimeMs()));

    _driver = driver ? driver : createDriver();
    _settings = makeHandle<Settings>(context, _driver);
    if (_ownsDriver)
        _settings->applyNetConfig();

    _events = makeHandle<EventManagerI>(context);
    _connections = makeHandle<ConnectionManagerI>(context, _events, _driver);
    _locating = makeHandle<LocateManagerI>(context, _connections);
    _adapters = makeHandle<AdapterManagerI>(context, _driver, _events, _connections, _locating);
    _agents = makeHandle<AgentManagerI>(context, _events, _connections, _locating, _adapters);
    _evictors = makeHandle<EvictorManagerI>(context);
    _dispatchers = makeHandle<DispatcherManagerI>(_agents);
    _locating->open(_agents);
    _configServer =
        makeHandle<ConfigServerClient>(context, _settings, configServer ? createAgent(*configServer, true) : nullptr);

    // The calls that run all the time are traced only when they fail, and the log's own never.
    setLogLevel("updateAdapter.Locator.Common", LogDebug);
    setLogLevel("replicaUpdate.Replica.Common", LogDebug);
    setLogLevel("logs.LogServer.Common", LogError);
}

ApplicationI::~ApplicationI() {
    if (!isShutdown())
        closeManagers();
}

Handle<NetDriver> ApplicationI::createDriver() {
    const int maxSockets = _context->config.number("Network.MaxSockets", 1024, 32);
    Handle<NetDriver> driver = NetDriver::create(maxSockets);
    if (!driver)
        throw Exception("create NetDriver failed");
    _context->statistics.set("Network.MaxSockets", maxSockets);
    return driver;
}

bool ApplicationI::loadConfig() {
    std::optional<StrStrMap> values = _configFile.readIfChanged();
    if (values)
        _context->config.replaceFileValues(std::move(*values));
    return values.has_value();
}

Handle<Adapter> ApplicationI::createAdapter(const String& name, bool direct) {
    return _adapters->createAdapter(name, direct);
}

Handle<Adapter> ApplicationI::createClientAdapter() {
    return _adapters->createClientAdapter();
}

Handle<ObjectAgent> ApplicationI::createAgent(const String& objectId, bool cached) {
    if (cached)
        return _agents->createAgent(objectId, nullptr);
    if (ObjectId id; decodeObjectId(objectId, id))
        return createAgent(id, false);
    log(LogError, "Common", "ApplicationI::createAgent invalid objectId:" + objectId);
    return nullptr;
}

Handle<ObjectAgent> ApplicationI::createAgent(const ObjectId& objectId, bool cached) {
    return _agents->createAgent(objectId, nullptr, cached);
}

Handle<Connection> ApplicationI::createConnection(const String& protocol, int zipThreshold) {
    return _connections->createConnection(protocol, zipThreshold);
}

Handle<ObjectEvictor> ApplicationI::createEvictor(const String& name, const Handle<ObjectLoader>& loader) {
    return _evictors->createEvictor(name, loader);
}

Handle<TextDispatcher> ApplicationI::createDispatcher(const String& name, int form, const Handle<TextSender>& sender) {
    return _dispatchers->createDispatcher(name, form, sender);
}

Handle<ReplicaManager> ApplicationI::openReplica(const Handle<ReplicaListener>& listener, bool direct) {
    const auto refuse = [](const String& why) {
        log(LogError, "Common", "ApplicationI::openReplica " + why);
        return nullptr;
    };
    std::lock_guard pass(_passMutex);
    if (_begun)
        return refuse("already activated");
    if (_context->groupCount < 2 || _context->groupCount > MaxReplicas)
        return refuse("invalid groupCount:" + String(_context->groupCount));

    if (const Handle<ReplicaManagerI> replaced = std::move(_replica))
        replaced->close();
    try {
        _replica = ReplicaManagerI::open(_agents, listener, direct);
        return _replica;
    } catch (const Exception& failure) {
        return refuse("reason:" + failure.reason() + " location:" + failure.location());
    }
}

void ApplicationI::closeConnections() {
    _driver->renewHosts();
    _connections->closeAll();
}

std::set<std::pair<String, String>> ApplicationI::getPeers() {
    return _connections->peers();
}

void ApplicationI::setCallMagic(const String& seed) {
    _agents->setMagicSeed(seed);
}

void ApplicationI::setConfig(const String& key, const String& value) {
    if (key.empty())
        return log(LogError, "Common", "ApplicationI::setConfig empty name");
    if (isShutdown())
        return log(LogError, "Common", "ApplicationI::setConfig invalid state:" + key);
    _context->config.set(key, value);
    _settings->apply();
}

bool ApplicationI::getConfig(const String& key, String& value) {
    if (!isShutdown())
        return handOut(_context->config.findExact(key), value);
    log(LogError, "Common", "ApplicationI::getConfig invalid state:" + key);
    return false;
}

bool ApplicationI::getConfigAsInt(const String& key, int& value) {
    String text;
    return asInt(getConfig(key, text), text, value);
}

bool ApplicationI::getAppConfig(const String& key, String& value) {
    return handOut(isShutdown() ? _context->config.findFromServer(key) : _context->config.find(key), value);
}

bool ApplicationI::getAppConfigAsInt(const String& key, int& value) {
    String text;
    return asInt(getAppConfig(key, text), text, value);
}

void ApplicationI::addConfigListener(const String& key, const Handle<ConfigListener>& listener) {
    _configServer->addListener(key, listener);
}

void ApplicationI::removeConfigListener(const String& key, const Handle<ConfigListener>& listener) {
    _configServer->removeListener(key, listener);
}

void ApplicationI::setOutOfService(bool outOfService) {
    if (outOfService)
        reportOutOfService();
    _context->outOfService = outOfService;
}

void ApplicationI::reportOutOfService() {
    _outOfServiceTicks = getCurTicks();
    log(LogInfo, "Common", _context->fullName + " is out of service");
}

bool ApplicationI::isOutOfService() {
    return _context->outOfService;
}

String ApplicationI::getName() {
    return _context->name;
}

String ApplicationI::getFullName() {
    return _context->fullName;
}

int ApplicationI::getGroupCount() {
    return std::max(_context->groupCount, 1);
}

int ApplicationI::getGroupIndex() {
    return _context->groupIndex;
}

String ApplicationI::getCloudId() {
    return _context->cloudId;
}

void ApplicationI::setStatistic(const String& key, const String& value) {
    _context->statistics.set(key, value);
}

void ApplicationI::setStatistic(const String& key, long long value) {
    _context->statistics.set(key, value);
}

long long ApplicationI::addStatistic(const String& key, long long delta) {
    return _context->statistics.add(key, delta);
}

bool ApplicationI::getStatistic(const String& key, String& value) {
    return handOut(_context->statistics.find(key), value);
}

void ApplicationI::getStatistics(const String& prefix, StrStrMap& out) {
    _context->statistics.collect(prefix, out);
}

void ApplicationI::getStatistics(const StrVec& keys, StrStrMap& out) {
    for (const String& key : keys) {
        if (const std::optional<String> value = _context->statistics.find(key))
            out.emplace(key, *value);
    }
}

} // namespace Common
