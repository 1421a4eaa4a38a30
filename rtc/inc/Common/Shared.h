#pragma once

#include <atomic>

namespace Common {

/// The base of every reference-counted object; derive from it virtually. The count starts at 0, so a handle to `this`
/// that is made and dropped inside a constructor destroys the object.
class Shared {
public:
    Shared() = default;
    Shared(const Shared&) = delete;
    Shared& operator=(const Shared&) = delete;
    virtual ~Shared() = default;

    void __incRef() noexcept { _refCount.fetch_add(1, std::memory_order_relaxed); }

    /// Takes a reference unless nobody holds one, that is, unless the object is still being made or already dying.
    [[nodiscard]] bool __tryIncRef() noexcept {
        int count = _refCount.load(std::memory_order_relaxed);
        while (count > 0 && !_refCount.compare_exchange_weak(count, count + 1, std::memory_order_acquire)) {
        }
        return count > 0;
    }

    /// The last reference destroys the object.
    void __decRef() noexcept {
        if (_refCount.fetch_sub(1, std::memory_order_acq_rel) == 1)
            destroy();
    }

private:
    void destroy() noexcept;

    std::atomic<int> _refCount = 0;
};

} // namespace Common
