#include "rtc/src/notify/NotificationCenter.h"

#include <gtest/gtest.h>

using rtc::Notification, rtc::NotificationCenter;

namespace {

TEST(NotificationCenter, CallsObserversInOrderUnlessTheyWereCancelledMeanwhile) {
    NotificationCenter center;
    std::string calls;
    NotificationCenter::Observation first, second;
    first = center.observe("rain", [&](const Notification&) {
        first.reset();
        second.reset();
        calls += "first ";
    });
    second = center.observe("rain", [&](const Notification&) { calls += "second "; });
    const auto other = center.observe("snow", [&](const Notification&) { calls += "other "; });
    const auto all = center.observe("", [&](const Notification& posted) { calls += posted.name + " "; });

    center.post({"rain"});
    center.post({"rain"});
    EXPECT_EQ(calls, "first rain rain ");
}

} // namespace
