#pragma once

#include "tests/support/TempDir.h"

#include <string>
#include <vector>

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
    /// The same, but the old address is gone: nothing passes any more over the connections that have it, and neither
    /// end is told.
    void changeAddress();
    /// Whether there is any way to 127.0.0.1. Connections outlive its loss.
    void setReachable(bool isReachable);
    /// Has a name lead to these addresses, for the same threads.
    void setHost(const std::string& name, const std::vector<std::string>& addresses);

private:
    void useAddress(int number);

    bool _exists = false;
    int _address = 1;
    TempDir _files;
};

} // namespace support
