// A peer's messages have the frames: the name of the far end, the data and, if the message is reliable, an empty frame.

#include "rtc/src/dravel/NetworkThread.h"
#include "rtc/src/dravel/ReceiveThreads.h"
#include "rtc/src/dravel/SystemLog.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/toolbox/Text.h"

#include <zmq.h>

namespace dravel {
namespace {

constexpr size_t MaxName = 511;
constexpr int IoThreads = 4;

/// All peers of the process share one context.
Context peerContext() {
    struct Shared {
        std::mutex mutex;
        std::weak_ptr<void> context;
    };
    Shared& shared = rtc::immortal<Shared>();
    const std::lock_guard lock(shared.mutex);
    Context context = shared.context.lock();
    if (!context)
        shared.context = context = makeContext(IoThreads);
    return context;
}

class Peer final : public dravel_t {
public:
    Peer(const Context& context, const std::string& identity, const std::string& address, int threads,
         Callbacks callbacks)
        : _callbacks(std::move(callbacks)), _server(context, ZMQ_DEALER), _network(context), _receivers(threads) {
        _server.set(ZMQ_IDENTITY, identity);
        _server.connect(address);
        _network.setPolling();
        _network.start([this] { run(); });
    }

    /// The callbacks may still be sending, so the network thread's object outlives them though its thread ends first.
    ~Peer() override { _network.stop(); }

private:
    int transmit(bool reliable, std::string_view destination, rtc::ByteSpan data) override {
        Frames frames{std::string(destination), std::string(rtc::asText(data))};
        if (reliable)
            frames.emplace_back();
        return _network.post(frames);
    }

    void run() {
        while (_network.isAlive()) {
            waitForInput({&_network.commands(), &_server}, -1, -1);
            if (const auto outgoing = _network.commands().receive())
                _network.forward(_server, *outgoing);
            if (auto incoming = _server.receive())
                onReceived(std::move(*incoming));
        }
    }

    void onReceived(Frames frames) {
        const bool reliable = frames.size() == 3 && frames[2].empty();
        if ((!reliable && frames.size() != 2) || frames[0].size() > MaxName)
            return logError("invalid message");
        _receivers.deliver(reliable ? _callbacks.onMessage : _callbacks.onDatagram, std::move(frames[0]),
                           std::move(frames[1]));
    }

    const Callbacks _callbacks;
    Socket _server;
    NetworkThread _network;
    ReceiveThreads _receivers;
};

} // namespace

std::unique_ptr<dravel_t> dravel_new_peer(const std::string& identity, const std::string& address, int threads,
                                          Callbacks callbacks) {
    if (identity.empty() || address.empty() || !callbacks.onMessage || threads < 1 || threads > MaxThreads) {
        logError("invalid arg");
        return nullptr;
    }
    try {
        return std::make_unique<Peer>(peerContext(), identity, std::string(rtc::trimmed(address)), threads,
                                      std::move(callbacks));
    } catch (const StepFailed&) {
        logError("start error.bind or connect failed.");
        return nullptr;
    } catch (const std::system_error&) {
        logError("start thread");
        return nullptr;
    }
}

} // namespace dravel
