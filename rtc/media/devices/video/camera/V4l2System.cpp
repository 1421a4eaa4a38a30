#include "rtc/media/devices/video/camera/V4l2System.h"

#include "rtc/src/toolbox/Immortal.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <mutex>

namespace qivmme {
namespace {

constexpr int MostNodes = 64;

struct Replacement {
    std::mutex mutex;
    std::shared_ptr<V4l2System> system;
};

} // namespace

std::shared_ptr<V4l2System> V4l2System::current() {
    auto& replacement = rtc::immortal<Replacement>();
    const std::lock_guard lock(replacement.mutex);
    return replacement.system ? replacement.system : std::make_shared<V4l2System>();
}

void V4l2System::replace(std::shared_ptr<V4l2System> system) {
    auto& replacement = rtc::immortal<Replacement>();
    const std::lock_guard lock(replacement.mutex);
    replacement.system.swap(system);
}

std::vector<std::string> V4l2System::nodes() {
    std::vector<std::string> paths;
    for (int number = 0; number < MostNodes; ++number) {
        std::string path = "/dev/video" + std::to_string(number);
        if (::access(path.c_str(), F_OK) == 0)
            paths.push_back(std::move(path));
    }
    return paths;
}

int V4l2System::open(const std::string& path) {
    return ::open(path.c_str(), O_RDWR | O_NONBLOCK | O_CLOEXEC);
}

void V4l2System::close(int descriptor) {
    ::close(descriptor);
}

int V4l2System::ioctl(int descriptor, unsigned long request, void* argument) {
    return static_cast<int>(TEMP_FAILURE_RETRY(::ioctl(descriptor, request, argument)));
}

void* V4l2System::map(int descriptor, size_t offset, size_t length) {
    void* const memory =
        ::mmap(nullptr, length, PROT_READ | PROT_WRITE, MAP_SHARED, descriptor, static_cast<off_t>(offset));
    return memory == MAP_FAILED ? nullptr : memory;
}

void V4l2System::unmap(void* memory, size_t length) {
    ::munmap(memory, length);
}

void V4l2System::wait(int descriptor, int timeoutMs) {
    pollfd wanted{descriptor, POLLIN, 0};
    ::poll(&wanted, 1, timeoutMs);
}

} // namespace qivmme
