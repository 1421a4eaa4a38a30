#include "rtc/src/Common/base/BufferResources.h"

#include "rtc/src/Common/base/Buffer.h"
#include "rtc/src/toolbox/Immortal.h"

#include <bit>
#include <deque>
#include <vector>

namespace Common {
namespace {

class FreeList {
public:
    void take(std::span<Buffer*> records) {
        const std::lock_guard guard(_mutex);
        while (_free.size() < records.size()) {
            // Room for all there are, so that giving back never allocates.
            _free.reserve(std::bit_ceil(_all.size() + 1));
            _free.push_back(&_all.emplace_back());
        }
        std::copy(_free.end() - std::ssize(records), _free.end(), records.begin());
        _free.resize(_free.size() - records.size());
    }

    void giveBack(std::span<Buffer* const> records) noexcept {
        const std::lock_guard guard(_mutex);
        _free.insert(_free.end(), records.begin(), records.end());
    }

    std::size_t recordCount() {
        const std::lock_guard guard(_mutex);
        return _all.size();
    }

private:
    std::mutex _mutex;
    std::deque<Buffer> _all;
    std::vector<Buffer*> _free;
};

/// A thread's own records. It has no destructor, because the thread's other objects, and static ones, may return theirs
/// after it has been closed; it then passes each on to the shared list.
class ThreadCache {
public:
    Buffer& take() {
        if (_count == 0) {
            closeWithThread();
            const std::size_t wanted = _closed ? 1 : BufferResources::BatchSize;
            rtc::immortal<FreeList>().take(std::span(_records).first(wanted));
            _count = wanted;
        }
        return *_records[--_count];
    }

    void put(Buffer& record) noexcept {
        if (_count == 0)
            closeWithThread();
        _records[_count++] = &record;
        if (_closed || _count == _records.size())
            keepOnly(_closed ? 0 : BufferResources::BatchSize);
    }

private:
    void keepOnly(std::size_t kept) noexcept {
        rtc::immortal<FreeList>().giveBack(std::span(_records).subspan(kept, _count - kept));
        _count = kept;
    }

    void closeWithThread() noexcept {
        struct Closer {
            ThreadCache& cache;
            ~Closer() {
                cache._closed = true;
                cache.keepOnly(0);
            }
        };
        if (!_closed) {
            thread_local const Closer closer{*this};
        }
    }

    std::array<Buffer*, 2 * BufferResources::BatchSize> _records{};
    std::size_t _count = 0;
    bool _closed = false;
};

constinit thread_local ThreadCache cache;

} // namespace

Buffer& BufferResources::take() {
    return cache.take();
}

void BufferResources::release(Buffer& record) noexcept {
    record.clear();
    record.references.store(1, std::memory_order_relaxed);
    cache.put(record);
}

std::size_t BufferResources::recordCount() {
    return rtc::immortal<FreeList>().recordCount();
}

} // namespace Common
