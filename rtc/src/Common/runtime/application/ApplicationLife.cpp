// An application's life: activation, its two threads and their passes, and the way down.
#include "Common/Log.h"
#include "Common/Net.h"
#include "Common/Thread.h"
#include "Common/Time.h"
#include "rtc/src/Common/runtime/adapters/AdapterManagerI.h"
#include "rtc/src/Common/runtime/agents/AgentManagerI.h"
#include "rtc/src/Common/runtime/application/ApplicationI.h"
#include "rtc/src/Common/runtime/application/ConfigServerClient.h"
#include "rtc/src/Common/runtime/application/Settings.h"
#include "rtc/src/Common/runtime/evictors/EvictorManagerI.h"
#include "rtc/src/Common/runtime/locating/LocateManagerI.h"
#include "rtc/src/Common/runtime/replicas/ReplicaManagerI.h"
#include "rtc/src/Common/runtime/text/DispatcherManagerI.h"
#include "rtc/src/Common/transport/AppContext.h"
#include "rtc/src/Common/transport/ConnectionManagerI.h"
#include "rtc/src/Common/transport/EventManagerI.h"
#include "rtc/src/toolbox/Threads.h"

#include <algorithm>

namespace Common {
namespace {

constexpr int ManagerInterval = 10;
constexpr int SchedulerInterval = 50;
constexpr unsigned SlowInterval = 2000;
constexpr unsigned OutOfServiceInterval = 60'000;
constexpr int RefreshCycles = 5;

/// They share the process's log, which the last to shut down switches off.
std::atomic<int> activeApplications = 0;

/// A scheduler that throws keeps neither the others from their turn nor the application from going on.
void tellAll(const std::vector<Handle<AppScheduler>>& schedulers, void (AppScheduler::*operation)()) {
    for (const Handle<AppScheduler>& scheduler : schedulers)
        guarded("AppScheduler", [&] { (scheduler.get()->*operation)(); });
}

bool activates(const Handle<AppScheduler>& scheduler) {
    bool activated = false;
    guarded("AppScheduler::onActivate", [&] { activated = scheduler->onActivate(); });
    return activated;
}

} // namespace

void ApplicationI::addScheduler(const Handle<AppScheduler>& scheduler) {
    std::unique_lock lock(_mutex);
    // It joins afterwards, so that no pass reaches it before it is ready.
    if (_state == Active) {
        lock.unlock();
        activates(scheduler);
        lock.lock();
    }
    if (_state == ShutDown) {
        lock.unlock();
        log(LogError, "Common", "ApplicationI::addScheduler invalid state");
        delayRelease(scheduler);
    } else if (std::count(_schedulers.begin(), _schedulers.end(), scheduler) == 0) {
        _schedulers.push_back(scheduler);
    }
}

void ApplicationI::removeScheduler(const Handle<AppScheduler>& scheduler) {
    std::lock_guard lock(_mutex);
    std::erase(_schedulers, scheduler);
}

ApplicationI::Schedulers ApplicationI::schedulers() {
    std::lock_guard lock(_mutex);
    return _schedulers;
}

bool ApplicationI::activate() {
    std::unique_lock pass(_passMutex);
    if (std::exchange(_begun, true)) {
        log(LogError, "Common", "ApplicationI::activate invalid state");
        return false;
    }
    std::unique_lock lock(_mutex);
    _state = Active;
    const Schedulers present = _schedulers;
    lock.unlock();

    const auto schedule = [self = Handle<ApplicationI>(this)] { self->schedulerThread(); };
    ++activeApplications;
    if (!activateParts(present) || !createThread(0, schedule)) {
        --activeApplications;
        // Without the lock, because a completion that the deactivation waits for may call `refresh`.
        pass.unlock();
        deactivate();
        pass.lock();
        _begun = false;
        return false;
    }
    _settings->setAgents(_agents);
    _settings->apply();
    return true;
}

bool ApplicationI::activateParts(const Schedulers& schedulers) {
    setCallMagic(_context->fullName);
    _events->activate();
    _connections->activate(_agents);
    _agents->openRestarts();
    _dispatchers->activate();
    _slowPassTicks.reset();
    updateConfigs(schedulers);
    if (!_adapters->activate())
        return false;
    _managerThread = rtc::unlessOutOfThreads([this] { return std::thread([this] { managerThread(); }); });
    if (!_managerThread.joinable())
        return false;
    if (_replica && !_replica->activate())
        return false;
    return std::all_of(schedulers.begin(), schedulers.end(), activates);
}

void ApplicationI::shutdown() {
    _shutdownRequested = true;
    _wakeScheduler.set();
}

void ApplicationI::refresh() {
    const FrameworkWork work;
    for (int cycle = 0; cycle < RefreshCycles && !_shutdownRequested; ++cycle) {
        schdManagers();
        schdSchedulers();
    }
}

void ApplicationI::setMinSleep(int ms) {
    _minSleepMs = std::max(ms, ManagerInterval);
    if (_ownsDriver)
        _driver->setMinSleep(ms);
}

void ApplicationI::post(std::function<void()> job) {
    _events->post(std::move(job));
}

void ApplicationI::managerThread() {
    const FrameworkWork work;
    while (!_stopManager.wait(std::max(ManagerInterval, _minSleepMs.load()))) {
        schdManagers();
        flushDelayRelease();
    }
}

void ApplicationI::schedulerThread() {
    unsigned cycleTicks = getCurTicks();
    for (;;) {
        if (const unsigned spent = getCurTicks() - cycleTicks; spent < SchedulerInterval)
            _wakeScheduler.wait(std::max(SchedulerInterval - int(spent), _minSleepMs.load()));
        if (_shutdownRequested)
            return doShutdown();
        cycleTicks = getCurTicks();
        logSchd();
        schdSchedulers();
    }
}

void ApplicationI::schdManagers() {
    _events->schd();
    _connections->schd();
    _locating->schd();
    _agents->schd();
    _evictors->schd();
    _dispatchers->schd();
    if (const Handle<ReplicaManagerI> replica = _replica)
        replica->schd();
}

void ApplicationI::schdSchedulers() {
    std::lock_guard pass(_passMutex);
    if (_shutdownRequested)
        return;
    const Schedulers present = schedulers();
    updateConfigs(present);
    tellAll(present, &AppScheduler::onSchd);
}

void ApplicationI::updateConfigs(const Schedulers& schedulers) {
    if (_slowPassTicks && getCurTicks() - *_slowPassTicks < SlowInterval)
        return;
    _slowPassTicks = getCurTicks();

    if (const unsigned reported = _outOfServiceTicks;
        isOutOfService() && getCurTicks() - reported >= OutOfServiceInterval)
        reportOutOfService();
    if (loadConfig())
        _settings->apply();

    _events->applyConfigs();
    _connections->updateStatistics();
    _locating->updateStatistics();
    _adapters->updateStatistics();
    _agents->updateStatistics();
    _evictors->updateStatistics();
    _dispatchers->updateStatistics();
    if (_replica)
        _replica->updateStatistics();
    tellAll(schedulers, &AppScheduler::onUpdateConfigs);
    _configServer->poll();

    Statistics& statistics = _context->statistics;
    statistics.set("Network.SendAvgKbps", String(_driver->getSendAvgKbps()));
    statistics.set("Network.RecvAvgKbps", String(_driver->getRecvAvgKbps()));
    statistics.set("Network.SendAvgPkts", _driver->getSendAvgPkts());
    statistics.set("Network.RecvAvgPkts", _driver->getRecvAvgPkts());
}

// The schedulers and the replica wind down while calls still go out. Then every call that is left gets its result:
// those that wait for a text or to start again, and those of the connections, which need the processors for it.
void ApplicationI::deactivate() {
    {
        std::lock_guard lock(_mutex);
        _state = Inactive;
    }
    _settings->setAgents(nullptr);
    tellAll(schedulers(), &AppScheduler::onDeactivate);
    if (_replica)
        _replica->deactivate();

    if (_managerThread.joinable()) {
        _stopManager.set();
        _managerThread.join();
    }
    _dispatchers->deactivate();
    _agents->closeRestarts();
    _connections->deactivate();
    _events->shutdown();
    _locating->deactivate();
    _adapters->deactivate();
}

void ApplicationI::doShutdown() {
    // Waits for a pass that `refresh` has begun; none begins once the shutdown is requested. The lock can't be kept,
    // because a completion that the deactivation waits for may itself call `refresh`.
    _passMutex.lock();
    _passMutex.unlock();

    deactivate();
    tellAll(schedulers(), &AppScheduler::onShutdown);
    closeManagers();
    if (--activeApplications == 0)
        resetLog();

    Schedulers dropped;
    std::lock_guard lock(_mutex);
    dropped.swap(_schedulers);
    _state = ShutDown;
}

// Agents and connections that others still hold keep their managers, which by then hold nothing.
void ApplicationI::closeManagers() {
    if (_replica)
        _replica->close();
    if (_ownsDriver)
        _driver->close();
    _configServer->close();
    _agents->close();
    _adapters->destroy();
    _locating->close();
    _connections->close();
    _events->close();
    _evictors->closeAll();
    _dispatchers->closeAll();
}

} // namespace Common
