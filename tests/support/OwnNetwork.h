#pragma once

namespace support {

/// Gives the thread that makes it, and those that it starts afterwards, a network of their own, which `ip` may change:
/// loopback, and without an address the interfaces eth0 and wwan0. Make it the first base of a fixture.
class OwnNetwork {
public:
    OwnNetwork();

    /// False where a process may not have one. The test then skips itself.
    bool exists() const { return _exists; }
    /// Packets to 127.0.0.1 leave from another address from now on. Connections that exist keep theirs, and go on.
    void changeRoute();

private:
    bool _exists = false;
    bool _isRouteOther = false;
};

} // namespace support
