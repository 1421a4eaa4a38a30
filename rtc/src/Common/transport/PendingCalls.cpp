#include "rtc/src/Common/transport/PendingCalls.h"

namespace Common {
namespace {

constexpr int LookIntervalMs = 3000;
constexpr unsigned ShortestWaitMs = 6000;

} // namespace

int PendingCalls::add(Handle<OutgoingCall> call, unsigned now) {
    const auto entry = _entries.emplace(_entries.end(), std::move(call), now);
    do
        entry->id = int(_nextId++);
    while (!_byId.emplace(entry->id, entry).second);
    publish();
    return entry->id;
}

Handle<OutgoingCall> PendingCalls::take(int id) {
    const auto found = _byId.find(id);
    if (found == _byId.end())
        return {};
    Handle<OutgoingCall> call = std::move(found->second->call);
    _entries.erase(found->second);
    _byId.erase(found);
    publish();
    return call;
}

std::vector<Handle<OutgoingCall>> PendingCalls::takeAll() {
    std::vector<Handle<OutgoingCall>> calls;
    while (!_entries.empty())
        calls.push_back(take(_entries.front().id));
    return calls;
}

std::vector<PendingCalls::Expired> PendingCalls::takeExpired(unsigned now, unsigned connectionTimeout) {
    std::vector<Expired> expired;
    while (isLookDue(now)) {
        Entry& entry = _entries.front();
        const unsigned waited = now - entry.sentTicks;
        const bool ownTimeIsUp = waited >= ShortestWaitMs && now - entry.call->startTicks >= entry.call->timeout;
        if (waited >= connectionTimeout || ownTimeIsUp) {
            expired.push_back({take(entry.id), waited >= connectionTimeout});
        } else {
            entry.lookedTicks = now;
            _entries.splice(_entries.end(), _entries, _entries.begin());
            publish();
        }
    }
    return expired;
}

bool PendingCalls::isLookDue(unsigned now) const {
    return !empty() && int(now - _oldestLook.load(std::memory_order_relaxed)) >= LookIntervalMs;
}

void PendingCalls::publish() {
    if (!_entries.empty())
        _oldestLook.store(_entries.front().lookedTicks, std::memory_order_relaxed);
    _size.store(_entries.size(), std::memory_order_relaxed);
}

} // namespace Common
