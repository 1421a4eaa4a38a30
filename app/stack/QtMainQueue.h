#pragma once

#include "rtc/src/clock/Clock.h"
#include "rtc/src/zos/MainQueue.h"

#include <QObject>
#include <QTimer>

#include <map>

namespace mirovo {

/// Makes Qt's main loop the real-time stack's main thread. Hand one to `Zos_CfgSetMainQueue` before the stack starts;
/// without it the stack takes a thread of its own for "main", and its notifications would arrive there.
///
/// Make it and let it go on the main thread. What is still queued then never runs.
class QtMainQueue final : public rtc::MainQueue {
public:
    QtMainQueue();

    void post(Work work) override;
    void postAt(std::chrono::nanoseconds time, Work work) override;
    bool isCurrent() const override;

private:
    void runDueTimers();

    /// Also the receiver of all that is posted. It and the timers are touched on the main thread only.
    QTimer _alarm;
    std::multimap<std::chrono::nanoseconds, Work> _timers;
    rtc::ClockObserver _clockObserver{[this] { post([this] { runDueTimers(); }); }};
};

} // namespace mirovo
