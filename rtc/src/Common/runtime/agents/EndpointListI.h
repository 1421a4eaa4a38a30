#pragma once

#include "Common/Containers.h"
#include "rtc/src/Common/runtime/agents/EndpointList.h"

#include <mutex>
#include <vector>

namespace Common {

class ConnectionI;
class ConnectionManagerI;

struct EndpointItem : virtual Shared {
    EndpointItem(const String& endpoint, const String& adapter) : endpoint(endpoint), adapter(adapter) {}

    const String endpoint;
    const String adapter;           ///< who serves the object there, when a locator has said so
    Handle<ConnectionI> connection; ///< the one last obtained
};

/// Endpoints with a connection each. A call goes to one of the first `span` at random, with a strong liking for those
/// that have answered before, and then to the others in order.
class EndpointListI final : public EndpointList {
public:
    using Items = std::vector<Handle<EndpointItem>>;

    /// With `shared`, connections are those that everybody else uses for the same endpoint.
    EndpointListI(const Handle<ConnectionManagerI>& connections, bool shared);

    /// Endpoints that stay keep their connections. Returns those of before, which must not go under a lock.
    [[nodiscard]] Items setEndpoints(const StrVec& endpoints, const StrVec& adapters, int span);

    bool connect(const Handle<AgentCallI>& call) override;

private:
    bool hasRoute(const EndpointItem& item) const;
    Handle<EndpointItem> choose(const AgentCallI& call, const Items& passedOver);
    Handle<ConnectionI> connectTo(EndpointItem& item);

    const Handle<ConnectionManagerI> _connections;
    const bool _shared;

    std::mutex _mutex;
    Items _items;
    size_t _span = 1;
};

} // namespace Common
