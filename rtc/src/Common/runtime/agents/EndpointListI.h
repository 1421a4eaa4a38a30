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
    /// With `shared`, connections are those that everybody else uses for the same endpoint.
    EndpointListI(const Handle<ConnectionManagerI>& connections, bool shared);

    /// Endpoints that stay keep their connections.
    void setEndpoints(const StrVec& endpoints, int span) { setEndpoints(endpoints, StrVec(endpoints.size()), span); }
    void setEndpoints(const StrVec& endpoints, const StrVec& adapters, int span);

    bool connect(const Handle<AgentCallI>& call) override;

private:
    using Items = std::vector<Handle<EndpointItem>>;

    Handle<EndpointItem> choose(const AgentCallI& call, const Items& unreachable);
    Handle<ConnectionI> connectionOf(EndpointItem& item);

    const Handle<ConnectionManagerI> _connections;
    const bool _shared;

    std::mutex _mutex;
    Items _items;
    size_t _span = 1;
};

} // namespace Common
