#pragma once

#include "Common/String.h"
#include "Common/Time.h"

#include <map>
#include <memory>
#include <mutex>
#include <set>

namespace Common {

class ResolveItemI;

/// Turns host names into addresses and remembers the answers. Any thread may use it: callers for one name share one
/// look-up, and other names don't wait for it.
class HostResolver {
public:
    /// As `NetDriver::resolveHosts`.
    bool resolve(const String& host, std::set<String>& out);
    /// As `NetDriver::recallHosts`.
    bool recall(const String& host, std::set<String>& out);
    /// As `NetDriver::renewHosts`.
    void renew();
    /// Forgets, once a minute, the names that nobody has asked for in an hour.
    void expire();

private:
    struct Entry {
        std::shared_ptr<ResolveItemI> item;
        unsigned lastUsed = 0;
    };

    std::shared_ptr<ResolveItemI> itemOf(const String& host);

    std::mutex _mutex;
    std::map<String, Entry> _entries;
    unsigned _lastChecked = getCurTicks();
};

} // namespace Common
