#include "rtc/src/dravel/NetworkThread.h"

#include "rtc/src/dravel/Dravel.h"
#include "rtc/src/dravel/SystemLog.h"

#include <zmq.h>

namespace dravel {
namespace {

constexpr int MaxCommands = 6'000'000;
constexpr long RoomPollMs = 100;

/// ZeroMQ frees an endpoint's name some time after its socket is closed, so no name is used twice.
std::string newEndpoint() {
    static std::atomic<uint64_t> count = 0;
    return "inproc://dravel." + std::to_string(++count);
}

} // namespace

NetworkThread::NetworkThread(const Context& context) : _sender(context, ZMQ_PAIR), _receiver(context, ZMQ_PAIR) {
    const std::string endpoint = newEndpoint();
    _sender.set(ZMQ_SNDHWM, MaxCommands);
    _sender.set(ZMQ_LINGER, 0);
    _sender.bind(endpoint);
    _receiver.connect(endpoint);
}

void NetworkThread::start(std::function<void()> body) {
    _thread = std::thread([this, body = std::move(body)] {
        pthread_setname_np(pthread_self(), "dravel");
        try {
            body();
        } catch (const StepFailed&) {
            // It has been logged, and the senders learn of it by their result.
        }
        _alive = false;
    });
}

void NetworkThread::stop() {
    if (!_thread.joinable())
        return;
    _alive = false;
    {
        const std::lock_guard lock(_senderMutex);
        _sender.send({""});
    }
    _thread.join();
}

int NetworkThread::post(const Frames& command) {
    const std::lock_guard lock(_senderMutex);
    if (!_alive)
        return Dead;
    if (!_sender.send(command)) {
        logError("send failed");
        return Failed;
    }
    return _polling ? Sent : Waiting;
}

void NetworkThread::forward(Socket& to, const Frames& frames) const {
    while (_alive && !to.send(frames)) {
        zmq_pollitem_t room{to.handle(), 0, ZMQ_POLLOUT, 0};
        if (zmq_errno() != EAGAIN)
            throw StepFailed("forward error");
        zmq_poll(&room, 1, RoomPollMs);
    }
}

} // namespace dravel
