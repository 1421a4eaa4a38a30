#include "tests/support/Program.h"

#include <csignal>
#include <netinet/in.h>
#include <random>
#include <stdexcept>
#include <sys/prctl.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace support {
namespace {

bool isFree(int port) {
    const int probe = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    const bool bound = bind(probe, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    close(probe);
    return bound;
}

} // namespace

Program::Program(const std::string& commandLine) {
    const std::string line = "exec " + commandLine;
    _id = fork();
    if (_id < 0)
        throw std::runtime_error("can't start " + commandLine);
    if (_id == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        execl("/bin/sh", "sh", "-c", line.c_str(), nullptr);
        _exit(127);
    }
}

Program::~Program() {
    if (!exitCode()) {
        kill(_id, SIGKILL);
        waitpid(_id, nullptr, 0);
    }
}

std::optional<int> Program::exitCode() {
    int status = 0;
    if (!_exitCode && waitpid(_id, &status, WNOHANG) == _id)
        _exitCode = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
    return _exitCode;
}

void Program::interrupt() {
    if (!exitCode())
        kill(_id, SIGINT);
}

void Program::hang() {
    if (!exitCode())
        kill(_id, SIGSTOP);
}

void Program::standStill(std::chrono::milliseconds duration) {
    hang();
    std::this_thread::sleep_for(duration);
    if (!exitCode())
        kill(_id, SIGCONT);
}

std::string outputOf(const std::string& commandLine) {
    FILE* pipe = popen(commandLine.c_str(), "re");
    std::string output;
    char block[4096];
    while (const size_t length = pipe ? fread(block, 1, sizeof block, pipe) : 0)
        output.append(block, length);
    if (!pipe || pclose(pipe) != 0)
        throw std::runtime_error("this failed: " + commandLine);
    return output;
}

bool listensAt(const std::string& socketFile) {
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    if (socketFile.copy(address.sun_path, sizeof address.sun_path) == sizeof address.sun_path)
        throw std::invalid_argument("too long for a socket: " + socketFile);
    const int probe = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const bool connected = connect(probe, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    close(probe);
    return connected;
}

// Below the range from which the system gives out ports, so that no other test gets one of them meanwhile. Tests that
// run side by side must not try the same ports, so these are as random as can be.
uint16_t freeUdpPortPair() {
    std::random_device random;
    while (true) {
        const int port = 10000 + int(random() % 10000) * 2;
        if (isFree(port) && isFree(port + 1))
            return static_cast<uint16_t>(port);
    }
}

} // namespace support
