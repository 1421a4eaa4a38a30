#include "rtc/src/client/DravelLink.h"

namespace vyx {

bool DravelLink::open(const std::string& uri, const std::string& address, const Receive& receive) {
    close();
    const dravel::Callbacks callbacks{.onMessage = std::bind_front(receive, true),
                                      .onDatagram = std::bind_front(receive, false)};
    auto transport = uri.starts_with('?') ? dravel::dravel_new_peer(uri, address, 1, callbacks)
                                          : dravel::dravel_new_actor(uri, address, "/", 1, callbacks);
    const bool opened = transport != nullptr;
    replace(std::move(transport));
    return opened;
}

void DravelLink::close() {
    replace(nullptr);
}

void DravelLink::replace(std::unique_ptr<dravel::dravel_t> transport) {
    // The old one is destroyed after the lock has been released, since its receive thread may be about to send.
    const std::lock_guard lock(_mutex);
    _transport.swap(transport);
}

VyxSendCb DravelLink::sender(bool isSignal) {
    return [this, isSignal](std::string_view to, rtc::ByteSpan data) {
        const std::lock_guard lock(_mutex);
        return _transport ? _transport->send(isSignal, to, data) : VyxFailed;
    };
}

} // namespace vyx
