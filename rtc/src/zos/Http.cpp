#include "rtc/src/zos/Http.h"

#include "rtc/src/toolbox/Threads.h"
#include "rtc/src/zos/Runtime.h"

ZOS_HTTP::Sending::~Sending() {
    closed.request_stop();
    // When the status procedure is the last to hold the request, its thread gets here itself, and can't join itself.
    if (thread.get_id() == std::this_thread::get_id())
        thread.detach();
    else if (thread.joinable())
        thread.join();
}

ZOS_HTTP Zos_HttpConn(rtc::HttpRequest request, ZOS_TASK_ID task, std::function<void(int)> onStatus) {
    ZOS_HTTP connection;
    connection._sending = std::make_unique<ZOS_HTTP::Sending>();
    const std::stop_token closed = connection._sending->closed.get_token();
    const auto runtime = rtc::Runtime::current();
    // The task itself and not its id, which a runtime that is started again gives to another.
    const std::weak_ptr<rtc::TaskRunner> receiver = runtime ? runtime->tasks.find(task) : nullptr;
    const auto deliver = [closed, receiver, onStatus = std::move(onStatus)](int status) {
        if (const auto runner = receiver.lock())
            runner->post(
                [closed, onStatus, status] {
                    if (!closed.stop_requested())
                        onStatus(status);
                },
                rtc::TaskRunner::Limit::Ignore);
    };
    connection._sending->thread = rtc::unlessOutOfThreads([&] {
        return std::thread([request = std::move(request), closed, deliver] { deliver(request.send(closed)); });
    });
    if (!connection._sending->thread.joinable())
        deliver(rtc::HttpRequest::NoAnswer);
    return connection;
}
