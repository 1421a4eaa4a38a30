#include "rtc/src/zos/System.h"

#include "rtc/src/toolbox/Guard.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/zos/Log.h"
#include "rtc/src/zos/Runtime.h"

#include <mutex>

namespace rtc {
namespace {

struct System {
    /// Held through a whole start or stop, which run hooks and exit procedures.
    std::recursive_mutex lifecycle;
    unsigned starts = 0;
    std::shared_ptr<MainQueue> mainQueue;
    bool timerActive = false;

    std::mutex mutex;
    std::shared_ptr<Runtime> runtime;

    void publish(std::shared_ptr<Runtime> next) {
        const std::lock_guard lock(mutex);
        runtime.swap(next);
    }
};

System& theSystem() {
    return immortal<System>();
}

} // namespace

std::shared_ptr<Runtime> Runtime::current() {
    const std::lock_guard lock(theSystem().mutex);
    return theSystem().runtime;
}

Runtime::Runtime(const std::shared_ptr<MainQueue>& mainQueue, bool timerActive)
    : _ownMainThread(mainQueue ? nullptr : std::make_unique<LoopThread>("MAIN")),
      tasks(mainQueue ? mainQueue : _ownMainThread->queue(), timerActive), timers(tasks), events(tasks) {}

void Runtime::stop() {
    tasks.stopAll();
    _ownMainThread.reset();
}

} // namespace rtc

using rtc::theSystem;

void Zos_CfgSetMainQueue(std::shared_ptr<rtc::MainQueue> queue) {
    const std::lock_guard lock(theSystem().lifecycle);
    theSystem().mainQueue = std::move(queue);
}

void Zos_CfgSetTimerActive(bool active) {
    const std::lock_guard lock(theSystem().lifecycle);
    theSystem().timerActive = active;
}

int Zos_SysInit() {
    auto& system = theSystem();
    const std::lock_guard lock(system.lifecycle);
    if (system.starts == 0) {
        rtc::setExceptionLog([](const std::string& line) { Zos_LogError("%s", line.c_str()); });
        try {
            system.publish(std::make_shared<rtc::Runtime>(system.mainQueue, system.timerActive));
        } catch (const std::system_error& noThread) {
            Zos_Print(std::string("zos init failed: ") + noThread.what());
            return ZOS_FAILED;
        }
        Zos_Print("zos init ok.");
    }
    ++system.starts;
    return ZOS_OK;
}

void Zos_SysDestroy() {
    auto& system = theSystem();
    const std::lock_guard lock(system.lifecycle);
    if (system.starts == 0 || --system.starts > 0)
        return;
    // Exit procedures still find the runtime, to delete their timers.
    rtc::Runtime::current()->stop();
    system.publish(nullptr);
    Zos_LogFlush();
    Zos_Print("zos destroy ok.");
}
