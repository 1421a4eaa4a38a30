#pragma once

#include "rtc/src/toolbox/Guard.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

namespace qivmme {

/// Holds an object of the engine's user. It is called with no lock held, from any number of threads at once.
template <class T>
class CallbackSlot {
public:
    /// Null empties the slot. Returns when no other thread is still inside the object that was there before.
    void set(T* object) {
        std::unique_lock lock(_mutex);
        _object = object;
        _returned.wait(lock, [&] {
            return std::ranges::all_of(_calls, [&](const Call& call) {
                return call.object == object || call.thread == std::this_thread::get_id();
            });
        });
    }

    bool isSet() const {
        const std::lock_guard lock(_mutex);
        return _object != nullptr;
    }

    /// Runs `use(object)`. False when the slot is empty.
    template <class Use>
    bool call(Use&& use) {
        std::unique_lock lock(_mutex);
        if (!_object)
            return false;
        const Call call{_object, std::this_thread::get_id()};
        _calls.push_back(call);
        lock.unlock();
        rtc::guarded("media engine callback", [&] { use(*call.object); });
        lock.lock();
        _calls.erase(std::ranges::find(_calls, call));
        _returned.notify_all();
        return true;
    }

private:
    struct Call {
        T* object;
        std::thread::id thread;

        bool operator==(const Call&) const = default;
    };

    mutable std::mutex _mutex;
    std::condition_variable _returned;
    T* _object = nullptr;
    std::vector<Call> _calls;
};

} // namespace qivmme
