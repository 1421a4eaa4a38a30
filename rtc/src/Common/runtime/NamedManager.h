#pragma once

#include "Common/Handle.h"
#include "Common/Log.h"

#include <map>
#include <mutex>

namespace Common {

/// Holds things by name until they are closed, and passes the application's rhythm on to them with no lock held.
template <class T>
class NamedManager : public virtual Shared {
public:
    void schd() { forEach(&T::schd); }
    void updateStatistics() { forEach(&T::updateStatistics); }

    /// For good: nothing can be added afterwards.
    void closeAll() {
        {
            std::lock_guard lock(_mutex);
            _closed = true;
        }
        forEach(&T::close);
    }

    /// For the one that has that name, when it is closed.
    void remove(const String& name) {
        typename Entries::node_type removed;
        std::lock_guard lock(_mutex);
        removed = _entries.extract(name);
    }

protected:
    /// False after `closeAll`, and when the name is taken, which is logged for `caller`.
    bool add(const char* caller, const String& name, const Handle<T>& entry) {
        if (std::lock_guard lock(_mutex); _closed || _entries.try_emplace(name, entry).second)
            return !_closed;
        log(LogError, "Common", String(caller) + " already exist:" + name);
        return false;
    }

    void forEach(void (T::*operation)()) {
        std::unique_lock lock(_mutex);
        const Entries entries = _entries;
        lock.unlock();
        for (const auto& [name, entry] : entries)
            (entry.get()->*operation)();
    }

private:
    using Entries = std::map<String, Handle<T>>;

    std::mutex _mutex;
    Entries _entries;
    bool _closed = false;
};

} // namespace Common
