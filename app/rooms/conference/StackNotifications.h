#pragma once

#include "app/base/Signal.h"
#include "rtc/src/notify/NotificationCenter.h"

namespace mirovo {

/// The parameters of every notification of that name that the real-time stack posts from the subscription on; with a
/// cookie, only of those that answer the request with that cookie.
inline Signal<rtc::Json> stackNotifications(const char* name, std::optional<uintptr_t> cookie = {}) {
    return Signal<rtc::Json>([name, cookie](const Sink<rtc::Json>& sink) {
        const auto send = [sink, cookie](const rtc::Notification& notification) {
            if (notification.object == cookie.value_or(notification.object))
                sink.send(notification.userInfo);
        };
        sink.onDispose([observation = rtc::NotificationCenter::shared().observe(name, send)] {});
    });
}

} // namespace mirovo
