#include "tests/support/OwnNetwork.h"

#include <cstdlib>
#include <fstream>
#include <sched.h>
#include <unistd.h>

namespace support {

// A process that is no root's needs a user namespace, which it only gets while it has a single thread.
bool enterOwnNetwork() {
    const std::string user = std::to_string(getuid());
    if (unshare(CLONE_NEWNET) != 0) {
        if (unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0)
            return false;
        std::ofstream("/proc/self/uid_map") << "0 " + user + " 1";
    }
    return std::system("ip link set lo up") == 0;
}

} // namespace support
