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
    explicit ResolveItemI(std::set<String> oldAddresses = {}) : _addresses(std::move(oldAddresses)) {}

    std::set<String> resolve(const String& host) {
        const std::lock_guard lookup(_lookupMutex);
        if (!isCurrent())
            lookUp(host);
        return _hasFailed ? std::set<String>() : _addresses;
    }

    /// True when these are the addresses to use; else they are those of before.
    bool recall(std::set<String>& addresses) {
        const std::lock_guard lock(_answerMutex);
        addresses = _addresses;
        return isCurrent() && !_hasFailed;
    }

private:
    bool isCurrent() const {
        return _lastResolved && getCurTicks() - *_lastResolved < (_hasFailed ? FailureLifeMs : AnswerLifeMs);
    }

    void lookUp(const String& host) {
        // So that another processor thread takes over this one's work.
        Thread::reportBlocked(false);
        std::set<String> found;
        const int error = currentLookup()(host, found);
        if (error)
            logNetwork(LogWarning, "resolveHosts failed:", host, ",err:", error);
        else if (found.empty())
            logNetwork(LogWarning, "resolveHosts failed:", host);

        const std::lock_guard lock(_answerMutex);
        _hasFailed = error || found.empty();
        if (!_hasFailed)
            _addresses.swap(found);
        _lastResolved = getCurTicks();
    }

    RecMutex _lookupMutex;   ///< held while the answer is looked up; the kind that reports a waiting thread as blocked
    std::mutex _answerMutex; ///< held too where the answer changes
    std::set<String> _addresses;
    bool _hasFailed = false;
    std::optional<unsigned> _lastResolved;
};

bool HostResolver::resolve(const String& host, std::set<String>& out) {
    if (isHostAddress(host))
        out.insert(host);
    else
        out = itemOf(host)->resolve(host);
    return !out.empty();
}

bool HostResolver::recall(const String& host, std::set<String>& out) {
    if (!isHostAddress(host))
        return itemOf(host)->recall(out);
    out.insert(host);
    return true;
}

// A look-up that is under way may wait for a name server which is no longer there, so the next starts another.
void HostResolver::renew() {
    const std::lock_guard lock(_mutex);
    for (auto& [host, entry] : _entries) {
        std::set<String> addresses;
        entry.item->recall(addresses);
        entry.item = std::make_shared<ResolveItemI>(std::move(addresses));
    }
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
