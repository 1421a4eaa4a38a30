#include "rtc/src/Common/runtime/locating/LocateCache.h"

#include "Common/Time.h"
#include "rtc/src/Common/runtime/locating/LocateList.h"

namespace Common {
namespace {

constexpr unsigned CheckInterval = 180'000;

} // namespace

Handle<LocateList> LocateCache::find(const String& key) const {
    const auto entry = _lists.find(key);
    return entry == _lists.end() ? nullptr : entry->second;
}

Handle<LocateList> LocateCache::findOrAdd(const String& key, const std::function<Handle<LocateList>()>& make) {
    Handle<LocateList>& list = _lists[key];
    if (!list) {
        list = make();
        _turns.push_back({key, getCurTicks()});
    }
    return list;
}

void LocateCache::sweep(Lists& dropped, unsigned maxIdle, size_t capacity) {
    while (!_turns.empty()) {
        const bool full = _lists.size() >= capacity;
        if (!full && getCurTicks() - _turns.front().checkTicks < CheckInterval)
            return;
        const auto entry = _lists.find(_turns.front().key);
        _turns.pop_front();

        const unsigned lastUse = entry->second->lastUseTicks();
        if (!full && getCurTicks() - lastUse < maxIdle) {
            _turns.push_back({entry->first, getCurTicks()});
        } else {
            entry->second->outdated = true;
            dropped.push_back(entry->second);
            _lists.erase(entry);
        }
    }
}

} // namespace Common
