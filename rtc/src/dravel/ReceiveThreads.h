#pragma once

#include "rtc/src/dravel/Dravel.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace dravel {

/// The threads that run the callbacks, so that a slow one doesn't hold up the network thread. The destructor drops what
/// is queued and waits for the callbacks that are running.
class ReceiveThreads {
public:
    /// Throws std::system_error when the system doesn't have so many.
    explicit ReceiveThreads(int count);

    /// `callback` outlives this object; an empty one drops the message, and so does a backlog of 64 MiB.
    void deliver(const Callback& callback, std::string from, std::string data);

private:
    struct Delivery {
        const Callback* callback;
        std::string from;
        std::string data;

        size_t size() const { return sizeof *this + from.size() + data.size(); }
    };

    void run(const std::stop_token& stop);

    std::mutex _mutex;
    std::condition_variable_any _changed;
    std::deque<Delivery> _queue;
    size_t _backlog = 0;
    std::vector<std::jthread> _threads;
};

} // namespace dravel
