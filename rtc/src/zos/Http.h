#pragma once

#include "rtc/src/util/HttpRequest.h"
#include "rtc/src/zos/Task.h"

#include <thread>

/// A request on its way. Letting go of it breaks the request off, and its status is then not delivered.
class [[nodiscard]] ZOS_HTTP {
public:
    ZOS_HTTP() = default;

private:
    friend ZOS_HTTP Zos_HttpConn(rtc::HttpRequest, ZOS_TASK_ID, std::function<void(int)>);

    struct Sending {
        ~Sending();

        std::stop_source closed;
        std::thread thread;
    };

    std::unique_ptr<Sending> _sending;
};

/// Sends the request on a thread of its own. When it ends, however it does, `onStatus` runs once on the task with the
/// HTTP status or rtc::HttpRequest::NoAnswer. That is also the status when the system has no thread for it.
ZOS_HTTP Zos_HttpConn(rtc::HttpRequest request, ZOS_TASK_ID task, std::function<void(int status)> onStatus);
