#include "rtc/src/zos/Http.h"

#include "rtc/src/zos/Runtime.h"

void ZOS_HTTP::BreakOff::operator()(std::jthread* thread) const {
    // When the status procedure is the last to hold the request, its thread gets here itself, and can't join itself.
    if (thread->get_id() == std::this_thread::get_id())
        thread->detach();
    delete thread;
}

ZOS_HTTP Zos_HttpConn(rtc::HttpRequest request, ZOS_TASK_ID task, std::function<void(int)> onStatus) {
    const auto runtime = rtc::Runtime::current();
    // The task itself and not its id, which a runtime that is started again gives to another.
    const std::weak_ptr<rtc::TaskRunner> receiver = runtime ? runtime->tasks.find(task) : nullptr;
    return ZOS_HTTP(std::jthread(
        [request = std::move(request), receiver, onStatus = std::move(onStatus)](const std::stop_token& closed) {
            const int status = request.send(closed);
            const auto deliver = [onStatus, closed, status] {
                if (!closed.stop_requested())
                    onStatus(status);
            };
            if (const auto runner = receiver.lock())
                runner->post(deliver, rtc::TaskRunner::Limit::Ignore);
        }));
}
