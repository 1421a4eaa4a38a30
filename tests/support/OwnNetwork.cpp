#include "tests/support/OwnNetwork.h"

#include "tests/support/Program.h"

#include <cstdlib>
#include <fstream>
#include <sched.h>
#include <stdexcept>
#include <string>
#include <unistd.h>

namespace support {
namespace {

/// Of loopback only those can be taken away that lie outside 127.0.0.0/8.
std::string addressOf(int number) {
    return "10.0.0." + std::to_string(number);
}

} // namespace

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
    if (_exists)
        useAddress(_address);
}

void OwnNetwork::changeRoute() {
    useAddress(_address + 1);
}

void OwnNetwork::changeAddress() {
    const std::string old = addressOf(_address);
    useAddress(_address + 1);
    outputOf("ip address delete " + old + "/32 dev lo");
}

void OwnNetwork::setReachable(bool isReachable) {
    if (isReachable)
        return useAddress(_address);
    outputOf("ip route delete local 127.0.0.1 table local && ip route add unreachable 127.0.0.1 table local");
}

void OwnNetwork::setHost(const std::string& name, const std::vector<std::string>& addresses) {
    const std::string hosts = _files.path() / "hosts";
    std::ofstream file(hosts);
    for (const std::string& address : addresses)
        file << address << ' ' << name << '\n';
    file.close();
    // Only for a thread that doesn't share its view of the files, and without "private" everybody would get the mount.
    if (unshare(CLONE_NEWNS) != 0)
        throw std::runtime_error("no namespace for mounts");
    outputOf("mount --make-rprivate / && mount --bind " + hosts + " /etc/hosts");
}

void OwnNetwork::useAddress(int number) {
    _address = number;
    const std::string address = addressOf(number);
    outputOf("ip address replace " + address +
             "/32 dev lo && "
             "ip route replace local 127.0.0.1 dev lo table local src " +
             address);
}

} // namespace support
