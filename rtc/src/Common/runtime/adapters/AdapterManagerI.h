#pragma once

#include "Common/Containers.h"
#include "Common/Handle.h"

#include <mutex>
#include <vector>

namespace Common {

class AdapterI;
class ConnectionManagerI;
class EventManagerI;
class LocateManagerI;
class NetDriver;
struct AppContext;

/// Holds an application's adapters until it is destroyed.
class AdapterManagerI final : public virtual Shared {
public:
    /// What the endpoint options "-hdflt" and "-mdflt" stand for.
    struct Defaults {
        StrVec hosts;
        StrStrMap hostMaps;
    };

    AdapterManagerI(const Handle<AppContext>& context, const Handle<NetDriver>& driver,
                    const Handle<EventManagerI>& events, const Handle<ConnectionManagerI>& connections,
                    const Handle<LocateManagerI>& locating);

    Handle<AdapterI> createAdapter(const String& name, bool direct);
    Handle<AdapterI> createClientAdapter();
    /// The adapter of that full name, if it takes calls from inside the application.
    Handle<AdapterI> getAdapter(const String& fullName) const;

    /// False when the defaults in the configuration are invalid.
    bool activate();
    void deactivate();
    void destroy();
    void updateStatistics();

    // For its adapters.
    AppContext& context() const { return *_context.get(); }
    NetDriver& driver() const { return *_driver.get(); }
    const Handle<EventManagerI>& events() const { return _events; }
    ConnectionManagerI& connections() const { return *_connections.get(); }
    LocateManagerI& locating() const { return *_locating.get(); }
    Defaults defaults() const;

private:
    Handle<AdapterI> add(const String& name, bool direct);
    std::vector<Handle<AdapterI>> adapters() const;

    const Handle<AppContext> _context;
    const Handle<NetDriver> _driver;
    const Handle<EventManagerI> _events;
    const Handle<ConnectionManagerI> _connections;
    const Handle<LocateManagerI> _locating;

    mutable std::mutex _mutex;
    Defaults _defaults;
    std::vector<Handle<AdapterI>> _adapters;
    bool _destroyed = false;
};

} // namespace Common
