#include "tests/support/foreign/ForeignProgram.h"

#include "rtc/src/util/Inet.h"

#include <csignal>
#include <random>
#include <stdexcept>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace support {

ForeignProgram::ForeignProgram(const std::string& command) {
    const std::string script = "exec " + command;
    _process = fork();
    if (_process < 0)
        throw std::runtime_error("can't start " + command);
    if (_process == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        execl("/bin/sh", "sh", "-c", script.c_str(), nullptr);
        _exit(127);
    }
}

ForeignProgram::~ForeignProgram() {
    kill(_process, SIGKILL);
    waitpid(_process, nullptr, 0);
}

uint16_t freePortPair() {
    std::random_device random;
    for (;;) {
        const auto port = static_cast<uint16_t>(10'000 + random() % 10'000 * 2);
        if (Zos_InetUdpPortIsFree(port) && Zos_InetUdpPortIsFree(port + 1))
            return port;
    }
}

} // namespace support
