#pragma once

#include "rtc/src/zos/PlainLoop.h"

#include <memory>
#include <string>
#include <thread>

namespace rtc {

/// A named thread that runs a plain loop.
class LoopThread {
public:
    explicit LoopThread(const std::string& name);
    /// Waits for the work in hand and drops the rest. On the thread itself it returns at once, and the thread ends
    /// when that work does.
    ~LoopThread();

    std::shared_ptr<MainQueue> queue() const { return _loop; }

private:
    std::shared_ptr<PlainLoop> _loop;
    std::thread _thread;
};

} // namespace rtc
