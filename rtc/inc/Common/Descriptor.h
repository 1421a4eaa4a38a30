#pragma once

#include <unistd.h>

#include <utility>

namespace Common {

/// Owns a file descriptor, or none.
class Descriptor {
public:
    Descriptor() = default;
    explicit Descriptor(int fd) : _fd(fd) {}
    Descriptor(Descriptor&& other) noexcept : _fd(std::exchange(other._fd, -1)) {}
    ~Descriptor() { close(); }

    explicit operator bool() const { return _fd >= 0; }
    int get() const { return _fd; }

    void close() {
        if (_fd >= 0)
            ::close(std::exchange(_fd, -1));
    }

private:
    int _fd = -1;
};

} // namespace Common
