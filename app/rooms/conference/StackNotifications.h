#pragma once

#include "app/base/Signal.h"
#include "rtc/src/notify/NotificationCenter.h"

namespace mirovo {

/// The parameters of every notification of that name that the real-time stack posts from the subscription on.
inline Signal<rtc::Json> stackNotifications(const char* name) {
    return Signal<rtc::Json>([name](const Sink<rtc::Json>& sink) {
        const auto send = [sink](const rtc::Notification& notification) { sink.send(notification.userInfo); };
        sink.onDispose([observation = rtc::NotificationCenter::shared().observe(name, send)] {});
    });
}

} // namespace mirovo
