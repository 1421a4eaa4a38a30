#include "rtc/src/Common/runtime/locating/LocateList.h"

#include "Common/Time.h"
#include "rtc/src/Common/runtime/agents/AgentCallI.h"
#include "rtc/src/Common/runtime/locating/LocateManagerI.h"

#include <utility>

namespace Common {
namespace {

constexpr unsigned LongAgo = 3'600'000;
constexpr int MaxForced = 3;
constexpr unsigned ForcedForgiven = 120'000;
constexpr unsigned RetryWithoutAnswer = 4000;

} // namespace

LocateList::LocateList(const Handle<LocateManagerI>& manager, const String& key)
    : _manager(manager), _key(key), _lastUseTicks(getCurTicks()), _lastLocateTicks(getCurTicks() - LongAgo) {}

void LocateList::onCallSuccess() {
    std::lock_guard lock(_mutex);
    _forcedCount = 0;
}

// When it is too soon for a locate, the last one may have been answered only since the call found no endpoint.
bool LocateList::waitLocate(const Handle<AgentCallI>& call) {
    const bool waits = locate(std::unique_lock(_mutex), call);
    return waits || connect(call);
}

bool LocateList::isFreshElseLocate(unsigned maxAge) {
    _lastUseTicks = getCurTicks();
    std::unique_lock lock(_mutex);
    if (_waitLocate)
        return false;
    if (sinceLastLocate() < maxAge)
        return true;
    locate(std::move(lock), nullptr);
    return false;
}

bool LocateList::relocate(const Handle<AgentCallI>& call, bool expired) {
    {
        std::lock_guard lock(_mutex);
        _force |= !_waitLocate;
    }
    return !expired && waitLocate(call);
}

// Sees to it that a locate is under way, and has `waiting` wait for it. False when it is too soon for one.
bool LocateList::locate(std::unique_lock<std::mutex> lock, const Handle<AgentCallI>& waiting) {
    const bool starts = !_waitLocate;
    if (starts && !mayLocate())
        return false;
    if (waiting)
        _parked.push_back(waiting);
    if (starts) {
        const bool force = std::exchange(_force, false);
        _failure.reset();
        _waitLocate = true;
        lock.unlock();
        ask(_manager->readCredentials(), force);
    }
    return true;
}

bool LocateList::mayLocate() {
    const unsigned age = sinceLastLocate();
    if (age > ForcedForgiven)
        _forcedCount = 0;
    if (age >= MinLocateInterval)
        return true;
    if (!_force || _forcedCount >= MaxForced)
        return false;
    ++_forcedCount;
    return true;
}

void LocateList::cmdResult(int result, const Handle<IputStream>& reply, const Handle<Shared>&) {
    unsigned backdated = 0;
    try {
        takeAnswer(result, reply);
    } catch (const Exception&) {
        backdated = MinLocateInterval - RetryWithoutAnswer;
    }

    std::vector<Handle<AgentCallI>> parked;
    {
        std::lock_guard lock(_mutex);
        _lastLocateTicks = getCurTicks() - backdated;
        _waitLocate = false;
        parked.swap(_parked);
    }
    for (const Handle<AgentCallI>& call : parked)
        call->restart();
}

unsigned LocateList::sinceLastLocate() const {
    const unsigned last = _lastLocateTicks;
    return getCurTicks() - last;
}

std::optional<String> LocateList::failure() const {
    std::lock_guard lock(_mutex);
    return _failure;
}

void LocateList::setFailure(const String& reason) {
    std::lock_guard lock(_mutex);
    _failure = reason;
}

} // namespace Common
