#pragma once

#include "Common/Net.h"

namespace peers {

/// Tells whoever asks over UDP which address the request came from. Clients look for it on a fixed port of their
/// endpoint's host, so it takes a loopback address of its own, and any number of clouds can run on one machine.
class StunResponder {
public:
    explicit StunResponder(Common::NetDriver& driver);
    ~StunResponder();
    StunResponder(const StunResponder&) = delete;
    StunResponder& operator=(const StunResponder&) = delete;

    /// Where the endpoints have to listen.
    const Common::String& host() const { return _host; }

private:
    const Common::String _host;
    /// Empty where another program has the port on all addresses; sessions then stay on the server paths.
    const Common::Handle<Common::NetSender> _socket;
};

} // namespace peers
