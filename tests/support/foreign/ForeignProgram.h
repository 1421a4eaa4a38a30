#pragma once

#include <cstdint>
#include <string>
#include <sys/types.h>

namespace support {

/// A program that we didn't write, running beside a test. It is killed when this ends, or when the test's thread does.
class ForeignProgram {
public:
    /// One command for the shell.
    explicit ForeignProgram(const std::string& command);
    ~ForeignProgram();
    ForeignProgram(const ForeignProgram&) = delete;
    ForeignProgram& operator=(const ForeignProgram&) = delete;

private:
    pid_t _process;
};

/// An even UDP port that is free along with the next, below those that the system hands out.
uint16_t freePortPair();

} // namespace support
