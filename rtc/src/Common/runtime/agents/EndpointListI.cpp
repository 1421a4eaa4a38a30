#include "rtc/src/Common/runtime/agents/EndpointListI.h"

#include "Common/Random.h"
#include "rtc/src/Common/runtime/agents/AgentCallI.h"
#include "rtc/src/Common/transport/ConnectionI.h"
#include "rtc/src/Common/transport/ConnectionManagerI.h"

#include <algorithm>
#include <array>

namespace Common {
namespace {

constexpr int MaxSpan = 16;
constexpr unsigned ProvenWeight = 32;

Handle<ConnectionI> liveConnection(const EndpointItem& item) {
    Handle<ConnectionI> connection = item.connection;
    return connection && !connection->isReleased() ? connection : nullptr;
}

unsigned weightOf(const EndpointItem& item) {
    const Handle<ConnectionI> connection = liveConnection(item);
    return connection && connection->hasReplied() ? ProvenWeight : 1;
}

} // namespace

EndpointListI::EndpointListI(const Handle<ConnectionManagerI>& connections, bool shared)
    : _connections(connections), _shared(shared) {}

void EndpointListI::setEndpoints(const StrVec& endpoints, const StrVec& adapters, int span) {
    Items old;
    std::lock_guard lock(_mutex);
    old.swap(_items);
    for (size_t i = 0; i < std::min(endpoints.size(), adapters.size()); ++i) {
        const auto same = std::find_if(old.begin(), old.end(), [&](const Handle<EndpointItem>& item) {
            return item->endpoint == endpoints[i] && item->adapter == adapters[i];
        });
        _items.push_back(same != old.end() ? *same : makeHandle<EndpointItem>(endpoints[i], adapters[i]));
    }
    _span = std::min<size_t>(std::clamp(span, 1, MaxSpan), _items.size());
}

bool EndpointListI::connect(const Handle<AgentCallI>& call) {
    Items unreachable;
    while (const Handle<EndpointItem> item = choose(*call, unreachable)) {
        if (const Handle<ConnectionI> connection = connectionOf(*item)) {
            call->tryEndpoint(item, connection);
            return true;
        }
        unreachable.push_back(item);
    }
    return false;
}

Handle<EndpointItem> EndpointListI::choose(const AgentCallI& call, const Items& unreachable) {
    std::lock_guard lock(_mutex);
    // The only endpoint there is gets a second chance.
    const bool again = _items.size() == 1 && call.tries() < 2;
    const auto isOpen = [&](const Handle<EndpointItem>& item) {
        return (again || !call.hasTried(item)) && std::count(unreachable.begin(), unreachable.end(), item) == 0;
    };

    if (_span > 1) {
        std::array<unsigned, MaxSpan> sums{};
        unsigned total = 0;
        for (size_t i = 0; i < _span; ++i)
            sums[i] = total += isOpen(_items[i]) ? weightOf(*_items[i]) : 0;
        if (total > 0)
            return _items[std::upper_bound(sums.begin(), sums.begin() + _span, getRand(total - 1)) - sums.begin()];
    }
    const auto next = std::find_if(_items.begin(), _items.end(), isOpen);
    return next != _items.end() ? *next : nullptr;
}

// Connecting may look a name up, so it runs outside the lock, and two threads may do it at once.
Handle<ConnectionI> EndpointListI::connectionOf(EndpointItem& item) {
    if (Handle<ConnectionI> known = liveConnection(item))
        return known;

    const Handle<ConnectionI> obtained = _connections->getConnection(item.endpoint, _shared);
    std::unique_lock lock(_mutex);
    const Handle<ConnectionI> rival = liveConnection(item);
    if (!rival) {
        item.connection = obtained;
        return obtained;
    }
    lock.unlock();
    if (obtained && !_shared)
        obtained->release();
    return rival;
}

} // namespace Common
