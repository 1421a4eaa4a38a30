#include "app/data/ServiceClock.h"

#include "app/base/MainQueue.h"

namespace mirovo {

namespace {

/// An answer may have been on its way for as long as this, and its date be that much behind.
constexpr MainQueue::Duration LongestWay = 1min;

/// How far the service's date is ahead of the phone's.
MainQueue::Duration correction{};

} // namespace

QDateTime ServiceClock::now() {
    return MainQueue::now() + correction;
}

void ServiceClock::follow(const QDateTime& date, const QDateTime& sent) {
    const QDateTime now = MainQueue::now();
    if (!date.isValid() || MainQueue::Duration(sent.msecsTo(now)) > LongestWay)
        return;
    const MainQueue::Duration difference(now.msecsTo(date));
    correction = std::chrono::abs(difference) < LongestWay ? 0ms : difference;
}

} // namespace mirovo
