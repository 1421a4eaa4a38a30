#include "rtc/src/zos/LoopThread.h"

#include <future>
#include <pthread.h>

namespace rtc {

LoopThread::LoopThread(const std::string& name) {
    std::promise<std::shared_ptr<PlainLoop>> made;
    auto loop = made.get_future();
    // The loop is made on its thread, or it would take the creator's for its own until it runs.
    _thread = std::thread([name, made = std::move(made)]() mutable {
        pthread_setname_np(pthread_self(), name.c_str());
        const auto own = std::make_shared<PlainLoop>();
        made.set_value(own);
        own->run();
    });
    _loop = loop.get();
}

LoopThread::~LoopThread() {
    _loop->quit();
    if (_loop->isCurrent())
        _thread.detach();
    else
        _thread.join();
}

} // namespace rtc
