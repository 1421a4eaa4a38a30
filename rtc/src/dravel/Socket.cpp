#include "rtc/src/dravel/Socket.h"

#include "rtc/src/dravel/SystemLog.h"

#include <mutex>
#include <thread>
#include <zmq.h>

namespace dravel {
namespace {

constexpr int LingerMs = 500;

void terminate(void* context) {
    while (context && zmq_ctx_term(context) != 0 && zmq_errno() == EINTR) {
    }
}

/// ZeroMQ ends the process when it gets no thread, so they are asked for before it does.
void requireThreads(int count) {
    std::mutex held;
    std::vector<std::jthread> threads;
    const std::lock_guard lock(held);
    while (count-- > 0)
        threads.emplace_back([&] { const std::lock_guard wait(held); });
}

} // namespace

Context makeContext(int ioThreads) {
    // One more closes its sockets.
    requireThreads(ioThreads + 1);
    Context context(zmq_ctx_new(), terminate);
    if (!context || zmq_ctx_set(context.get(), ZMQ_IO_THREADS, ioThreads) != 0)
        throw StepFailed("new cxt");
    return context;
}

Socket::Socket(Context context, int type)
    : _context(std::move(context)), _socket(zmq_socket(_context.get(), type), zmq_close) {
    if (!_socket)
        throw StepFailed("new socket");
    set(ZMQ_LINGER, LingerMs);
}

void Socket::set(int option, int value) {
    set(option, {reinterpret_cast<const char*>(&value), sizeof value});
}

void Socket::set(int option, std::string_view value) {
    if (zmq_setsockopt(handle(), option, value.data(), value.size()) == 0)
        return;
    throw StepFailed(option == ZMQ_IDENTITY      ? "set ZMQ_IDENTITY"
                     : option == ZMQ_SUBSCRIBE   ? "set ZMQ_SUBSCRIBE error"
                     : option == ZMQ_UNSUBSCRIBE ? "set ZMQ_UNSUBSCRIBE error"
                                                 : "set option " + std::to_string(option));
}

void Socket::bind(const std::string& address) {
    if (zmq_bind(handle(), address.c_str()) != 0)
        throw StepFailed("bind " + address);
}

void Socket::connect(const std::string& address) {
    if (zmq_connect(handle(), address.c_str()) != 0)
        throw StepFailed("connect addr:" + address + " failed " + std::to_string(zmq_errno()));
}

bool Socket::send(const Frames& frames) {
    for (const std::string& frame : frames) {
        const int flags = ZMQ_DONTWAIT | (&frame == &frames.back() ? 0 : ZMQ_SNDMORE);
        while (zmq_send(handle(), frame.data(), frame.size(), flags) < 0) {
            if (zmq_errno() != EINTR)
                return false;
        }
    }
    return true;
}

std::optional<Frames> Socket::receive() {
    Frames frames;
    zmq_msg_t frame;
    zmq_msg_init(&frame);
    for (bool more = true; more;) {
        if (zmq_msg_recv(&frame, handle(), ZMQ_DONTWAIT) >= 0) {
            frames.emplace_back(static_cast<const char*>(zmq_msg_data(&frame)), zmq_msg_size(&frame));
            more = zmq_msg_more(&frame);
        } else {
            more = zmq_errno() == EINTR;
        }
    }
    zmq_msg_close(&frame);
    return frames.empty() ? std::nullopt : std::optional(std::move(frames));
}

void waitForInput(std::initializer_list<const Socket*> sockets, int descriptor, long timeoutMs) {
    std::vector<zmq_pollitem_t> items;
    for (const Socket* socket : sockets) {
        if (socket)
            items.push_back({socket->handle(), 0, ZMQ_POLLIN, 0});
    }
    if (descriptor >= 0)
        items.push_back({nullptr, descriptor, ZMQ_POLLIN, 0});
    if (zmq_poll(items.data(), static_cast<int>(items.size()), timeoutMs) < 0 && zmq_errno() != EINTR)
        throw StepFailed("poll error:" + std::to_string(zmq_errno()));
}

} // namespace dravel
