#include "benchmarks/support/Processes.h"

#include <atomic>
#include <cstring>
#include <stdexcept>
#include <sys/mman.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace bench {
namespace {

/// Memory that child processes share with their parent. It begins with zeros.
class SharedMemory {
public:
    explicit SharedMemory(size_t size)
        : _size(size), _start(mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) {
        if (_start == MAP_FAILED)
            throw std::runtime_error("there is no memory to share");
    }
    ~SharedMemory() { munmap(_start, _size); }
    SharedMemory(const SharedMemory&) = delete;
    SharedMemory& operator=(const SharedMemory&) = delete;

    std::byte* start() const { return static_cast<std::byte*>(_start); }

private:
    const size_t _size;
    void* const _start;
};

} // namespace

void onAllCores(int count, size_t resultSize, void* results, const std::function<void(int index, void* result)>& work) {
    constexpr size_t CounterSize = alignof(std::max_align_t);
    const size_t resultsSize = size_t(count) * resultSize;
    const SharedMemory memory(CounterSize + resultsSize);
    auto& next = *new (memory.start()) std::atomic<int>(0);
    std::byte* const shared = memory.start() + CounterSize;

    std::vector<pid_t> workers;
    for (unsigned core = 0; core < std::max(1U, std::thread::hardware_concurrency()); ++core) {
        const pid_t worker = fork();
        if (worker < 0)
            throw std::runtime_error("there is no process");
        if (worker > 0) {
            workers.push_back(worker);
            continue;
        }
        for (int index = next++; index < count; index = next++)
            work(index, shared + size_t(index) * resultSize);
        _exit(0);
    }
    bool succeeded = true;
    for (const pid_t worker : workers) {
        int status = 0;
        waitpid(worker, &status, 0);
        succeeded &= status == 0;
    }
    if (!succeeded)
        throw std::runtime_error("a process of the benchmark has failed");
    std::memcpy(results, shared, resultsSize);
}

} // namespace bench
