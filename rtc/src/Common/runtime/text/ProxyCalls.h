#pragma once

#include "Common/TextDispatcher.h"

#include <list>
#include <map>
#include <optional>
#include <vector>

namespace Common {

/// A binary call that waits for the peer's text.
struct ProxyCallI {
    Handle<ServerCall> call;
    Handle<TextProxy> proxy;
    String command;
    String method;
    int timeout = 0; ///< in ms; 0 is never, and a negative one the dispatcher's
};

/// The waiting calls by their transaction ids. Whoever takes one out ends it, so each ends once. Its owner locks it.
class ProxyCalls {
public:
    ProxyCalls();

    long long add(ProxyCallI call);
    std::optional<ProxyCallI> take(long long tid);

    /// Looks at each call once in six seconds, and names those whose time is up.
    std::vector<long long> overdue(int DefaultTimeout);
    std::vector<long long> all() const;
    size_t size() const { return _line.size(); }

private:
    struct Waiting {
        ProxyCallI call;
        long long tid;
        unsigned startTicks;
        unsigned checkTicks;
    };

    std::list<Waiting> _line; ///< the one looked at longest ago first
    std::map<long long, std::list<Waiting>::iterator> _places;
    long long _nextTid; ///< starts within 32 bits, so it never comes round
};

} // namespace Common
