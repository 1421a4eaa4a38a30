#include "rtc/sessions/rsd/Dispatcher.h"

#include "rtc/sessions/msf/MsfLog.h"

#include <algorithm>

namespace rtc::rsd {
namespace {

constexpr size_t WorkerQueueSize = 5000;

} // namespace

bool Dispatcher::post(RsdNtfn notification, const char* key) {
    rsdLog.info("EnbLeaveNtfnX %s.", notification.name.c_str());
    return performOnMainThread(
        [notification = std::move(notification), key](Dispatcher& self) { self.deliver(notification, key); });
}

bool Dispatcher::performOnMainThread(std::function<void(Dispatcher&)> work) {
    const auto ifStillRunning = [weak = weak_from_this(), work = std::move(work)] {
        if (const auto self = weak.lock(); self && self->_lifetime)
            work(*self);
    };
    return Zos_ModPerform(ZOS_TASK_MAIN, ifStillRunning) == ZOS_OK;
}

void Dispatcher::deliver(const RsdNtfn& notification, const char* key) {
    // A copy, since a subscriber may subscribe and unsubscribe.
    for (const auto subscribers = _subscribers; const auto& [subscribed, weak] : subscribers) {
        if (const auto callback = subscribed == key ? weak.lock() : nullptr)
            (*callback)(notification);
    }
    _runner(notification);
}

RSD_SUBSCRIPTION Dispatcher::subscribe(const char* key, RSD_NTFN_CB callback) {
    const auto subscription = std::make_shared<const RSD_NTFN_CB>(std::move(callback));
    std::erase_if(_subscribers, [](const auto& entry) { return entry.second.expired(); });
    _subscribers.emplace_back(key, subscription);
    return subscription;
}

bool Dispatcher::perform(uint32_t type, std::function<void()> work) {
    if (type != RSD_TQ_MAIN)
        return Zos_ModPerform(worker(type), std::move(work)) == ZOS_OK;
    if (!isOnMainThread())
        return performOnMainThread([work = std::move(work)](Dispatcher&) { work(); });
    work();
    return true;
}

ZOS_TASK_ID Dispatcher::worker(uint32_t type) {
    const std::lock_guard lock(_workersMutex);
    ZOS_TASK_ID& task = _workers.at(type - RSD_TQ_WORKER_1);
    const std::string name = "RSDTQ" + std::to_string(type);
    if (task == ZOS_TASK_NONE && !_workersStopped &&
        Zos_ModTaskStart({.name = name, .queueSize = WorkerQueueSize, .ownThread = true}, task) != ZOS_OK)
        rsdLog.error("TqPerform create task %s.", name.c_str());
    return task;
}

bool Dispatcher::startEnabler(const std::string& name, const std::function<int()>& start, std::function<void()> stop) {
    if (std::ranges::count(_enablers, name, &Enabler::name)) {
        rsdLog.debug("EnbStart exist enabler<%s>.", name.c_str());
        return true;
    }
    if (start && start() != ZOS_OK) {
        rsdLog.error("EnbStart init failed.");
        return false;
    }
    _enablers.push_back({name, std::move(stop)});
    rsdLog.debug("start enabler<%s> ok.", name.c_str());
    return true;
}

void Dispatcher::stopEnabler(const std::string& name) {
    const auto found = std::ranges::find(_enablers, name, &Enabler::name);
    if (found == _enablers.end())
        return;
    const Enabler enabler = std::move(*found);
    _enablers.erase(found);
    enabler.stop();
    rsdLog.debug("stop enabler<%s> ok.", enabler.name.c_str());
}

void Dispatcher::stop() {
    while (!_enablers.empty())
        stopEnabler(_enablers.front().name);
    _lifetime.reset();

    std::unique_lock lock(_workersMutex);
    _workersStopped = true;
    const auto workers = std::exchange(_workers, {ZOS_TASK_NONE, ZOS_TASK_NONE});
    lock.unlock();
    for (const ZOS_TASK_ID task : workers) {
        if (task != ZOS_TASK_NONE)
            Zos_ModTaskStop(task);
    }
}

} // namespace rtc::rsd
