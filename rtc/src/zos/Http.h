#pragma once

#include "rtc/src/util/HttpRequest.h"
#include "rtc/src/zos/Task.h"

#include <thread>

/// A request on its way. Letting go of it breaks the request off, and its status is then not delivered.
class [[nodiscard]] ZOS_HTTP {
public:
    ZOS_HTTP() = default;
    explicit ZOS_HTTP(std::jthread thread) : _thread(new std::jthread(std::move(thread))) {}

private:
    struct BreakOff {
        void operator()(std::jthread* thread) const;
    };

    std::unique_ptr<std::jthread, BreakOff> _thread;
};

/// Sends the request on a thread of its own. When it ends, however it does, `onStatus` runs once on the task with the
/// HTTP status or rtc::HttpRequest::NoAnswer.
ZOS_HTTP Zos_HttpConn(rtc::HttpRequest request, ZOS_TASK_ID task, std::function<void(int status)> onStatus);
