#pragma once

#include "Common/Application.h"
#include "Common/Sync.h"
#include "rtc/src/Common/runtime/application/ConfigFile.h"

#include <atomic>
#include <thread>
#include <vector>

namespace Common {

class AdapterManagerI;
class AgentManagerI;
class ConfigServerClient;
class ConnectionManagerI;
class DispatcherManagerI;
class EventManagerI;
class EvictorManagerI;
class LocateManagerI;
class ReplicaManagerI;
class Settings;
struct AppContext;

/// Puts the managers together and drives them from two threads: the manager thread every 10 ms, and the scheduler
/// thread every 50 ms, with the slow work of every 2 seconds. The second keeps an active application alive, and in the
/// end shuts it down.
class ApplicationI final : public Application {
public:
    /// Throws when no driver is given and none can be made.
    ApplicationI(const Handle<AppContext>& context, const String& configFile, const Handle<NetDriver>& driver);
    ~ApplicationI() override;

    bool activate() override;
    void shutdown() override;
    bool isShutdown() override { return _state == ShutDown; }
    void refresh() override;
    void setMinSleep(int ms) override;
    void addScheduler(const Handle<AppScheduler>& scheduler) override;
    void removeScheduler(const Handle<AppScheduler>& scheduler) override;
    void post(std::function<void()> job) override;

    Handle<Adapter> createAdapter(const String& name, bool direct) override;
    Handle<Adapter> createClientAdapter() override;
    Handle<ObjectAgent> createAgent(const String& objectId, bool cached) override;
    Handle<ObjectAgent> createAgent(const ObjectId& objectId, bool cached) override;
    Handle<Connection> createConnection(const String& protocol, int zipThreshold) override;
    Handle<ObjectEvictor> createEvictor(const String& name, const Handle<ObjectLoader>& loader) override;
    Handle<TextDispatcher> createDispatcher(const String& name, int form, const Handle<TextSender>& sender) override;
    Handle<ReplicaManager> openReplica(const Handle<ReplicaListener>& listener, bool direct) override;
    void closeConnections() override;
    std::set<std::pair<String, String>> getPeers() override;
    void setCallMagic(const String& seed) override;
    Handle<NetDriver> getNetDriver() override { return _ownsDriver && isShutdown() ? nullptr : _driver; }

    void setConfig(const String& key, const String& value) override;
    bool getConfig(const String& key, String& value) override;
    bool getConfigAsInt(const String& key, int& value) override;
    bool getAppConfig(const String& key, String& value) override;
    bool getAppConfigAsInt(const String& key, int& value) override;
    void addConfigListener(const String& key, const Handle<ConfigListener>& listener) override;
    void removeConfigListener(const String& key, const Handle<ConfigListener>& listener) override;

    void setOutOfService(bool outOfService) override;
    bool isOutOfService() override;
    String getName() override;
    String getFullName() override;
    int getGroupCount() override;
    int getGroupIndex() override;
    String getCloudId() override;

    void setStatistic(const String& key, const String& value) override;
    void setStatistic(const String& key, long long value) override;
    long long addStatistic(const String& key, long long delta) override;
    bool getStatistic(const String& key, String& value) override;
    void getStatistics(const String& prefix, StrStrMap& out) override;
    void getStatistics(const StrVec& keys, StrStrMap& out) override;

private:
    enum State { Inactive, Active, ShutDown };
    using Schedulers = std::vector<Handle<AppScheduler>>;

    Handle<NetDriver> createDriver();
    bool loadConfig();
    void reportOutOfService();

    Schedulers schedulers();
    bool activateParts(const Schedulers& schedulers);
    void managerThread();
    void schedulerThread();
    void schdManagers();
    void schdSchedulers();
    void updateConfigs(const Schedulers& schedulers);
    void deactivate();
    void doShutdown();
    void closeManagers();

    // These stay as they are once it is made.
    const Handle<AppContext> _context;
    const bool _ownsDriver;
    Handle<NetDriver> _driver;
    Handle<EventManagerI> _events;
    Handle<ConnectionManagerI> _connections;
    Handle<LocateManagerI> _locating;
    Handle<AdapterManagerI> _adapters;
    Handle<AgentManagerI> _agents;
    Handle<EvictorManagerI> _evictors;
    Handle<DispatcherManagerI> _dispatchers;
    Handle<Settings> _settings;
    Handle<ConfigServerClient> _configServer;

    std::atomic<bool> _shutdownRequested = false;
    std::atomic<int> _minSleepMs = 10;
    std::atomic<unsigned> _outOfServiceTicks = 0;
    Event _wakeScheduler;
    Event _stopManager;
    std::thread _managerThread;

    std::mutex _mutex; ///< for the schedulers, and for a change of state
    std::atomic<State> _state = Inactive;
    Schedulers _schedulers;

    RecMutex _passMutex;              ///< lets one thread at a time call the schedulers and do the slow work
    bool _begun = false;              ///< from the start of an activation on, unless that fails and has been undone
    Handle<ReplicaManagerI> _replica; ///< changed under this lock, copied without
    ConfigFile _configFile;
    std::optional<unsigned> _slowPassTicks;
};

} // namespace Common
