#pragma once

#include "Common/Handle.h"
#include "Common/String.h"

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <vector>

namespace Common {

class LocateList;

/// Locate lists by key, of which those fall out that nobody uses. Its owner locks it.
class LocateCache {
public:
    using Lists = std::vector<Handle<LocateList>>;

    /// Empty when there is none.
    Handle<LocateList> find(const String& key) const;
    Handle<LocateList> findOrAdd(const String& key, const std::function<Handle<LocateList>()>& make);

    /// Looks at each list once in three minutes. Those that have been idle for `maxIdle`, and the ones looked at
    /// longest ago while there are `capacity` or more, are marked as outdated and moved to `dropped`.
    void sweep(Lists& dropped, unsigned maxIdle, size_t capacity = SIZE_MAX);
    size_t size() const { return _lists.size(); }

private:
    struct Turn {
        String key;
        unsigned checkTicks;
    };

    std::map<String, Handle<LocateList>> _lists;
    std::deque<Turn> _turns;
};

} // namespace Common
