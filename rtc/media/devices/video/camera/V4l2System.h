#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <vector>

namespace qivmme {

/// The system calls that reach a Video4Linux driver, with the system's results and `errno`. Tests put a driver of their
/// own in its place.
class V4l2System {
public:
    static std::shared_ptr<V4l2System> current();
    /// Null puts the real one back. Cameras that are open keep theirs.
    static void replace(std::shared_ptr<V4l2System> system);

    virtual ~V4l2System() = default;

    /// The paths /dev/videoN, in the order of their numbers.
    virtual std::vector<std::string> nodes();
    virtual int open(const std::string& path);
    virtual void close(int descriptor);
    virtual int ioctl(int descriptor, unsigned long request, void* argument);
    /// Null when it fails.
    virtual void* map(int descriptor, size_t offset, size_t length);
    virtual void unmap(void* memory, size_t length);
    /// Returns when there is a picture or an error to fetch, or the time is over.
    virtual void wait(int descriptor, int timeoutMs);
};

} // namespace qivmme
