#pragma once

#include "Common/Containers.h"
#include "Common/Endpoint.h"
#include "Common/ObjectId.h"
#include "rtc/src/Common/runtime/locating/LocateCache.h"

#include <atomic>
#include <mutex>

namespace Common {

class AdapterI;
class AgentFactory;
class CallParams;
class ConnectionManagerI;
class EndpointList;
class ObjectAgent;
struct AppContext;

/// The client of the locator service: finds the endpoints of objects whose ids have none, and publishes those of the
/// application's own adapters.
class LocateManagerI final : public virtual Shared {
public:
    LocateManagerI(const Handle<AppContext>& context, const Handle<ConnectionManagerI>& connections);
    /// The agents need this manager in their turn, so their factory comes afterwards, and goes at `close`.
    void open(const Handle<AgentFactory>& agents) { _agents = agents; }

    /// A cached list, with its connections, is shared by all who ask for the same.
    Handle<EndpointList> getEndpointList(const ObjectId& id, bool cached);
    Handle<EndpointList> getAdapterEndpointList(const String& adapter, bool cached);

    void updateAdapter(const Handle<AdapterI>& adapter, const EndpointVec& endpoints, const StrSet& categories,
                       const StrSet& identities);

    void schd();
    void updateStatistics();
    void deactivate();
    void close();

    // For its lists.
    const Handle<ConnectionManagerI>& connections() const { return _connections; }
    unsigned locatorTimeout() const { return _locatorTimeout; }
    unsigned objectCacheTimeout() const { return _objectCacheTimeout; }
    Handle<CallParams> readCredentials() const { return credentials(_readPassword); }
    /// The locator is located like any object, so questions about itself go to the endpoints of the configuration.
    /// Empty when there is none.
    Handle<ObjectAgent> locatorFor(const StrSet& identities);
    Handle<ObjectAgent> locator() { return locatorFor({}); }

private:
    struct CategoryLocator {
        String text;
        Handle<ObjectAgent> agent;
    };

    /// All that a deactivation forgets.
    struct Known {
        String locatorsText;
        String locatorIdentity;
        Handle<ObjectAgent> bootstrap;
        Handle<ObjectAgent> locator;
        LocateCache adapters;
        LocateCache categories;
        LocateCache objects;
        LocateCache objectAdapters;
        std::map<String, CategoryLocator> categoryLocators;
    };

    template <class List, class... Arguments>
    Handle<EndpointList> listFrom(LocateCache Known::*cache, const String& key, bool cached, Arguments... arguments);
    Handle<EndpointList> getCategoryEndpointList(const ObjectId& id, bool cached);
    Handle<ObjectAgent> createAgent(const String& objectId);
    Handle<CallParams> credentials(const String& password) const;
    void applyLocators(const String& text);

    const Handle<AppContext> _context;
    const Handle<ConnectionManagerI> _connections;
    Handle<AgentFactory> _agents;

    String _identity;
    String _readPassword;
    String _writePassword;
    std::atomic<unsigned> _locatorTimeout = 1'800'000;
    std::atomic<unsigned> _objectCacheTimeout = 1'800'000;
    std::atomic<unsigned> _objectCacheSize = 10'000;

    std::mutex _mutex;
    Known _known;
};

} // namespace Common
