#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>

namespace support {

/// Another program, started from a shell command line. It ends with this object, or with the test's process.
class Program {
public:
    /// The line is one command, with its redirections. Make it on a thread that outlives it.
    explicit Program(const std::string& commandLine);
    ~Program();
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;

    /// None while it runs; 128 and the signal's number for one that was killed.
    std::optional<int> exitCode();
    /// Asks it to end, as Ctrl+C does.
    void interrupt();
    /// For good: it neither goes on nor ends by itself.
    void hang();
    /// As if its processor had been busy elsewhere.
    void standStill(std::chrono::milliseconds duration);

private:
    int _id;
    std::optional<int> _exitCode;
};

/// Runs a shell command line to its end and gives its standard output. Throws when it fails.
std::string outputOf(const std::string& commandLine);

/// Whether a program takes connections at this Unix socket. Its file is there a moment earlier.
bool listensAt(const std::string& socketFile);

/// An even UDP port that is free on loopback just now, as is the one after it: for RTP and RTCP.
uint16_t freeUdpPortPair();

} // namespace support
