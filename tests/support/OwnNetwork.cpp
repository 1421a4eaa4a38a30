#include "tests/support/OwnNetwork.h"

#include "tests/support/Program.h"

#include <cstdlib>
#include <fstream>
#include <sched.h>
#include <string>
#include <unistd.h>

namespace support {

// Only root may leave out the user namespace, which a process gets only while it has a single thread.
OwnNetwork::OwnNetwork() {
    const std::string user = std::to_string(getuid());
    if (unshare(CLONE_NEWNET) != 0) {
        if (unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0)
            return;
        std::ofstream("/proc/self/uid_map") << "0 " + user + " 1";
    }
    _exists = std::system("ip link add eth0 type veth peer name wwan0 && "
                          "ip link set lo up && ip link set eth0 up && ip link set wwan0 up") == 0;
}

void OwnNetwork::changeRoute() {
    _isRouteOther = !_isRouteOther;
    const std::string source = _isRouteOther ? "127.0.0.2" : "127.0.0.1";
    outputOf("ip route replace local 127.0.0.1 dev lo table local src " + source);
}

} // namespace support
