#pragma once

#include "rtc/src/toolbox/Guard.h"
#include "rtc/src/util/Result.h"

#include <cstdint>
#include <map>
#include <vector>

namespace rtc {

/// Who is told of a media module's events: one callback, and any number of listeners. Each has a mask with a bit for
/// every `Event::id`. The module's lock guards it. A callback may add and remove any of them, itself included.
template <class Event>
class EventListeners {
public:
    using Callback = std::function<void(const Event&)>;

    struct Listener {
        Callback callback{};
        uint32_t mask = ~0u;
    };

    /// The single callback, which gets all events until its mask is changed.
    const Listener& single() const { return _single; }
    void setCallback(Callback callback) { _single.callback = std::move(callback); }
    void setMaskBits(uint32_t bits, bool on) { _single.mask = on ? _single.mask | bits : _single.mask & ~bits; }

    /// Fails for a key that is in use.
    int add(const void* key, Callback callback, uint32_t mask) {
        return Zos_Result(_listeners.try_emplace(key, Listener{std::move(callback), mask}).second);
    }

    int remove(const void* key) { return Zos_Result(_listeners.erase(key) != 0); }

    /// The single callback first, then the listeners in the order of their keys.
    void notify(const Event& event) const {
        deliver(_single, event);
        std::vector<const void*> keys;
        for (const auto& entry : _listeners)
            keys.push_back(entry.first);
        for (const void* key : keys) {
            if (const auto found = _listeners.find(key); found != _listeners.end())
                deliver(found->second, event);
        }
    }

private:
    /// Takes a copy, which outlasts the listener's removal.
    static void deliver(Listener listener, const Event& event) {
        if (listener.callback && (listener.mask >> (event.id % 32) & 1))
            guarded("media event", [&] { listener.callback(event); });
    }

    Listener _single;
    std::map<const void*, Listener> _listeners;
};

} // namespace rtc
