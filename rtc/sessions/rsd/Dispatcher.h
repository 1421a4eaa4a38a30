#pragma once

#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/src/zos/Task.h"

#include <array>
#include <thread>

namespace rtc::rsd {

/// What stands behind Rsd.h. Notifications wait in the main task's queue, so they keep their order with all other work
/// that is handed to the main thread.
class Dispatcher : public std::enable_shared_from_this<Dispatcher> {
public:
    explicit Dispatcher(RSD_NTFN_CB runner) : _runner(std::move(runner)) {}

    /// Any thread may call these three. `key` is the address that subscribers are found by, or null.
    bool post(RsdNtfn notification, const char* key);
    bool perform(uint32_t type, std::function<void()> work);
    bool isOnMainThread() const { return std::this_thread::get_id() == _mainThread; }

    RSD_SUBSCRIPTION subscribe(const char* key, RSD_NTFN_CB callback);
    bool startEnabler(const std::string& name, const std::function<int()>& start, std::function<void()> stop);
    void stopEnabler(const std::string& name);
    void stop();
    std::weak_ptr<void> lifetime() const { return _lifetime; }

private:
    struct Enabler {
        std::string name;
        std::function<void()> stop;
    };

    bool performOnMainThread(std::function<void(Dispatcher&)> work);
    void deliver(const RsdNtfn& notification, const char* key);
    ZOS_TASK_ID worker(uint32_t type);

    const RSD_NTFN_CB _runner;
    const std::thread::id _mainThread = std::this_thread::get_id();
    /// Null after the stop. The dispatcher itself lasts a little longer while another thread is posting.
    std::shared_ptr<void> _lifetime = std::make_shared<bool>();
    std::vector<Enabler> _enablers;
    std::vector<std::pair<const char*, std::weak_ptr<const RSD_NTFN_CB>>> _subscribers;

    std::mutex _workersMutex;
    bool _workersStopped = false;
    std::array<ZOS_TASK_ID, 2> _workers{ZOS_TASK_NONE, ZOS_TASK_NONE};
};

} // namespace rtc::rsd
