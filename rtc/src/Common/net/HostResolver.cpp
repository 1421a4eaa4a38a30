#include "rtc/src/Common/net/HostResolver.h"

#include "Common/Net.h"
#include "Common/NetAddr.h"
#include "Common/Sync.h"
#include "Common/Thread.h"
#include "rtc/src/Common/net/NetLog.h"

#include <netdb.h>

#include <cstring>
#include <optional>

namespace Common {
namespace {

constexpr unsigned AnswerLifeMs = 180'000;
constexpr unsigned FailureLifeMs = 1000;
constexpr unsigned UnusedLifeMs = 3'600'000;
constexpr unsigned CheckPeriodMs = 60'000;

int systemLookup(const String& name, std::set<String>& out) {
    addrinfo* results = nullptr;
    if (const int error = getaddrinfo(name.c_str(), nullptr, nullptr, &results))
        return error;
    for (const addrinfo* result = results; result; result = result->ai_next) {
        if (result->ai_family != AF_INET && result->ai_family != AF_INET6)
            continue;
        net_addr addr;
        std::memcpy(addr.data(), result->ai_addr, std::min(result->ai_addrlen, net_addr::Capacity));
        out.insert(addr.host());
    }
    freeaddrinfo(results);
    return 0;
}

std::mutex lookupMutex;
HostLookup replacedLookup;

HostLookup currentLookup() {
    const std::lock_guard lock(lookupMutex);
    return replacedLookup ? replacedLookup : systemLookup;
}

} // namespace

bool isHostAddress(const String& host) {
    return net_parse_ipv4(host.view()) || net_parse_ipv6(host.view());
}

void setHostLookup(HostLookup lookup) {
    const std::lock_guard lock(lookupMutex);
    replacedLookup.swap(lookup);
}

/// The last answer for one name.
class ResolveItemI {
public:
    std::set<String> resolve(const String& host) {
        const std::lock_guard lock(_mutex);
        if (!_lastResolved || getCurTicks() - *_lastResolved >= (_addresses.empty() ? FailureLifeMs : AnswerLifeMs))
            lookUp(host);
        return _addresses;
    }

private:
    void lookUp(const String& host) {
        // So that another processor thread takes over this one's work.
        Thread::reportBlocked(false);
        _addresses.clear();
        if (const int error = currentLookup()(host, _addresses)) {
            _addresses.clear();
            logNetwork(LogWarning, "resolveHosts failed:", host, ",err:", error);
        } else if (_addresses.empty()) {
            logNetwork(LogWarning, "resolveHosts failed:", host);
        }
        _lastResolved = getCurTicks();
    }

    RecMutex _mutex; ///< the kind that reports a waiting thread as blocked
    std::set<String> _addresses;
    std::optional<unsigned> _lastResolved;
};

bool HostResolver::resolve(const String& host, std::set<String>& out) {
    if (isHostAddress(host))
        out.insert(host);
    else
        out = itemOf(host)->resolve(host);
    return !out.empty();
}

std::shared_ptr<ResolveItemI> HostResolver::itemOf(const String& host) {
    const std::lock_guard lock(_mutex);
    Entry& entry = _entries[host];
    if (!entry.item)
        entry.item = std::make_shared<ResolveItemI>();
    entry.lastUsed = getCurTicks();
    return entry.item;
}

void HostResolver::expire() {
    const std::lock_guard lock(_mutex);
    const unsigned now = getCurTicks();
    if (now - _lastChecked < CheckPeriodMs)
        return;
    _lastChecked = now;
    std::erase_if(_entries, [now](const auto& entry) { return now - entry.second.lastUsed >= UnusedLifeMs; });
}

} // namespace Common
