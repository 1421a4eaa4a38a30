#include "app/data/ServiceClock.h"

#include "app/base/MainQueue.h"

namespace mirovo {

namespace {

/// A smaller difference may be the time that the answer was on its way.
constexpr auto SmallestError = 1min;

/// How far the service's date is ahead of the phone's.
MainQueue::Duration correction{};

} // namespace

QDateTime ServiceClock::now() {
    return MainQueue::now() + correction;
}

void ServiceClock::follow(const QDateTime& date) {
    if (!date.isValid())
        return;
    const MainQueue::Duration difference(MainQueue::now().msecsTo(date));
    correction = std::chrono::abs(difference) < SmallestError ? 0ms : difference;
}

} // namespace mirovo
