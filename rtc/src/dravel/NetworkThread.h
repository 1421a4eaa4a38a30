#pragma once

#include "rtc/src/dravel/Socket.h"

#include <atomic>
#include <functional>
#include <mutex>
#include <thread>

namespace dravel {

/// The one thread that may touch a transport's sockets, and the queue of commands that other threads send it.
class NetworkThread {
public:
    /// Throws StepFailed.
    explicit NetworkThread(const Context& context);
    ~NetworkThread() { stop(); }

    /// `body` runs until `isAlive` turns false. When it returns or throws StepFailed, the transport is dead. Throws
    /// std::system_error when the system has no thread for it.
    void start(std::function<void()> body);
    /// Wakes the body and waits for it.
    void stop();

    bool isAlive() const { return _alive; }
    /// From any thread; gives one of the results of sending.
    int post(const Frames& command);

    // For the body.

    /// Tells the senders that their commands are no longer held back.
    void setPolling() { _polling = true; }
    Socket& commands() { return _receiver; }
    /// Waits for room as long as the transport is alive.
    void forward(Socket& to, const Frames& frames) const;

private:
    std::atomic<bool> _alive = true;
    std::atomic<bool> _polling = false;
    std::mutex _senderMutex;
    Socket _sender;
    Socket _receiver;
    std::thread _thread;
};

} // namespace dravel
