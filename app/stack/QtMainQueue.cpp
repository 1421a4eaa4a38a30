#include "app/stack/QtMainQueue.h"

#include "rtc/src/toolbox/Guard.h"

#include <QThread>

namespace mirovo {

using namespace std::chrono;

QtMainQueue::QtMainQueue() {
    _alarm.setSingleShot(true);
    _alarm.setTimerType(Qt::PreciseTimer);
    _alarm.callOnTimeout([this] { runDueTimers(); });
}

void QtMainQueue::post(Work work) {
    // An exception must not pass through Qt's event loop.
    QMetaObject::invokeMethod(
        &_alarm, [work = std::move(work)] { rtc::guarded("main queue", work); }, Qt::QueuedConnection);
}

void QtMainQueue::postAt(nanoseconds time, Work work) {
    post([this, time, work = std::move(work)] {
        _timers.emplace(time, work);
        runDueTimers();
    });
}

bool QtMainQueue::isCurrent() const {
    return QThread::currentThread() == _alarm.thread();
}

void QtMainQueue::runDueTimers() {
    const nanoseconds now = rtc::monotonicTime();
    while (!_timers.empty() && _timers.begin()->first <= now)
        post(std::move(_timers.extract(_timers.begin()).mapped()));
    if (_timers.empty())
        _alarm.stop();
    else
        _alarm.start(std::min<milliseconds>(ceil<milliseconds>(_timers.begin()->first - now), 24h));
}

} // namespace mirovo
