#pragma once

#include "rtc/src/client/base/VyxTypes.h"
#include "rtc/src/dravel/Dravel.h"

#include <mutex>

namespace vyx {

/// The built-in transport, for a host that gives an address in place of send callbacks. Any thread may use it.
class DravelLink {
public:
    using Receive = std::function<void(bool isSignal, std::string_view from, rtc::ByteSpan data)>;

    /// Takes the place of the one before: a peer for a URI that begins with "?", else an actor.
    bool open(const std::string& uri, const std::string& address, const Receive& receive);
    /// Waits for what is being received.
    void close();
    /// The callback fails while there is no transport.
    VyxSendCb sender(bool isSignal);

private:
    void replace(std::unique_ptr<dravel::dravel_t> transport);

    std::mutex _mutex;
    std::unique_ptr<dravel::dravel_t> _transport;
};

} // namespace vyx
