#include "rtc/src/Common/runtime/agents/EndpointListI.h"

#include "Common/Endpoint.h"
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

EndpointListI::Items EndpointListI::setEndpoints(const StrVec& endpoints, const StrVec& adapters, int span) {
    std::lock_guard lock(_mutex);
    Items old = std::exchange(_items, {});
    for (size_t i = 0; i < std::min(endpoints.size(), adapters.size()); ++i) {
        const auto same = std::find_if(old.begin(), old.end(), [&](const Handle<EndpointItem>& item) {
            return item->endpoint == endpoints[i] && item->adapter == adapters[i];
        });
        _items.push_back(same != old.end() ? *same : makeHandle<EndpointItem>(endpoints[i], adapters[i]));
    }
    _span = std::min<size_t>(std::clamp(span, 1, MaxSpan), _items.size());
    return old;
}

/// A network without IPv6, say, has no route to half of a server's addresses. They come last, and are tried all the
/// same when there are no others, because the phone may be between two networks.
bool EndpointListI::connect(const Handle<AgentCallI>& call) {
    Items passedOver, withoutRoute;
    const auto sendTo = [&](const Handle<EndpointItem>& item, const Handle<ConnectionI>& connection) {
        if (connection)
            call->tryEndpoint(item, connection);
        return bool(connection);
    };
    while (const Handle<EndpointItem> item = choose(*call, passedOver)) {
        if (sendTo(item, liveConnection(*item)))
            return true;
        if (!hasRoute(*item))
            withoutRoute.push_back(item);
        else if (sendTo(item, connectTo(*item)))
            return true;
        passedOver.push_back(item);
    }
    return std::any_of(withoutRoute.begin(), withoutRoute.end(),
                       [&](const Handle<EndpointItem>& item) { return sendTo(item, connectTo(*item)); });
}

bool EndpointListI::hasRoute(const EndpointItem& item) const {
    Endpoint endpoint;
    return !decodeEndpoint(item.endpoint, endpoint) || _connections->driver->hasRoute(endpoint.host);
}

Handle<EndpointItem> EndpointListI::choose(const AgentCallI& call, const Items& passedOver) {
    std::lock_guard lock(_mutex);
    // The only endpoint there is gets a second chance.
    const bool again = _items.size() == 1 && call.tries() < 2;
    const auto isOpen = [&](const Handle<EndpointItem>& item) {
        return (again || !call.hasTried(item)) && std::count(passedOver.begin(), passedOver.end(), item) == 0;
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

// The system is asked for a socket outside the lock, so two threads may do it at once.
Handle<ConnectionI> EndpointListI::connectTo(EndpointItem& item) {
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
