#include "rtc/external/src/Client/core/Notifications.h"

#include "rtc/external/src/Client/ClientServers.h"

namespace Client {
namespace {

constexpr unsigned Lifetime = 30'000;

} // namespace

bool Notifications::add(long long position, const Handle<Common::ServerCall>& call) {
    const auto [entry, isNew] = _pending.try_emplace(position);
    entry->second.calls.push_back(call);
    if (entry->second.done)
        answer(entry->second);
    return isNew;
}

void Notifications::end(long long position) {
    logDebug("onNotification_end:" + String(int(position)));
    if (const auto entry = _pending.find(position); entry != _pending.end()) {
        entry->second.done = true;
        answer(entry->second);
    }
}

void Notifications::answer(Pending& pending) {
    for (const Handle<Common::ServerCall>& call : std::exchange(pending.calls, {}))
        _core.afterUnlock([call] { ClientServer::moreRequest_end(call, true); });
}

void Notifications::expire() {
    while (!_pending.empty() && _pending.begin()->second.age.elapsed() >= Lifetime)
        _pending.erase(_pending.begin());
}

} // namespace Client
