#pragma once

#include "rtc/media/api/VideoTypes.h"
#include "rtc/src/toolbox/Guard.h"

#include <map>
#include <mutex>
#include <utility>

namespace qivmme {

/// Whether it can be a source's name or a render id.
inline bool isVideoName(std::string_view name) {
    return !name.empty() && name.size() <= MaxVideoNameLength;
}

/// Who listens to which name. Each listener has a lock of its own that is held around its calls and nothing else: so
/// its calls come one at a time, a slow one holds up no other name, and `remove` can wait for the one that is running.
template <class Listener>
class Listeners {
public:
    /// Gives an id above 0.
    uint64_t add(std::string_view name, Listener listener) {
        const std::lock_guard lock(_mutex);
        _entries[++_lastId] = std::make_shared<Entry>(std::string(name), std::move(listener));
        return _lastId;
    }

    void remove(uint64_t id) {
        std::unique_lock lock(_mutex);
        const auto removed = _entries.extract(id);
        lock.unlock();
        if (!removed)
            return;
        const std::lock_guard calling(removed.mapped()->calling);
        removed.mapped()->removed = true;
    }

    template <class Call>
    void forEach(std::string_view name, const Call& call) {
        for (const auto& entry : entriesOf(name)) {
            const std::lock_guard calling(entry->calling);
            if (!entry->removed)
                rtc::guarded("video frame", [&] { call(entry->listener); });
        }
    }

private:
    struct Entry {
        Entry(std::string name, Listener listener) : name(std::move(name)), listener(std::move(listener)) {}

        const std::string name;
        const Listener listener;
        std::recursive_mutex calling; ///< a listener may remove itself
        bool removed = false;
    };

    std::vector<std::shared_ptr<Entry>> entriesOf(std::string_view name) {
        const std::lock_guard lock(_mutex);
        std::vector<std::shared_ptr<Entry>> found;
        for (const auto& [id, entry] : _entries) {
            if (entry->name == name)
                found.push_back(entry);
        }
        return found;
    }

    std::mutex _mutex;
    std::map<uint64_t, std::shared_ptr<Entry>> _entries;
    uint64_t _lastId = 0;
};

} // namespace qivmme
