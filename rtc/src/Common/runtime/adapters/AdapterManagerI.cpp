#include "rtc/src/Common/runtime/adapters/AdapterManagerI.h"

#include "Common/Log.h"
#include "rtc/src/Common/runtime/adapters/AdapterI.h"
#include "rtc/src/Common/transport/AppContext.h"

namespace Common {

AdapterManagerI::AdapterManagerI(const Handle<AppContext>& context, const Handle<NetDriver>& driver,
                                 const Handle<EventManagerI>& events, const Handle<ConnectionManagerI>& connections,
                                 const Handle<LocateManagerI>& locating)
    : _context(context), _driver(driver), _events(events), _connections(connections), _locating(locating) {}

Handle<AdapterI> AdapterManagerI::createAdapter(const String& name, bool direct) {
    if (name.empty()) {
        log(LogError, "Common", "ApplicationI::createAdapter empty name");
        return nullptr;
    }
    Handle<AdapterI> adapter = add(name, direct);
    if (!adapter)
        log(LogError, "Common", "AdapterManagerI::createAdapter deactivated:" + name);
    return adapter;
}

Handle<AdapterI> AdapterManagerI::createClientAdapter() {
    Handle<AdapterI> adapter = add(String(), false);
    if (!adapter)
        log(LogError, "Common", "AdapterManagerI::createClientAdapter deactivated");
    return adapter;
}

Handle<AdapterI> AdapterManagerI::add(const String& name, bool direct) {
    std::lock_guard lock(_mutex);
    return _destroyed ? nullptr : _adapters.emplace_back(makeHandle<AdapterI>(this, name, direct));
}

Handle<AdapterI> AdapterManagerI::getAdapter(const String& fullName) const {
    std::lock_guard lock(_mutex);
    for (const Handle<AdapterI>& adapter : _adapters) {
        if (adapter->takesLocalCalls() && adapter->getName() == fullName)
            return adapter;
    }
    return nullptr;
}

bool AdapterManagerI::activate() {
    Defaults defaults;
    const auto read = [&](const char* key, auto decode, auto& value) {
        const String text = _context->config.text(key);
        if (decode(text, value))
            return true;
        log(LogError, "Common", String("Invalid ") + key + ":" + text);
        return false;
    };
    if (!read("DefaultEndpointHosts", decodeEndpointHosts, defaults.hosts) ||
        !read("DefaultEndpointMaps", decodeEndpointMaps, defaults.hostMaps))
        return false;

    std::lock_guard lock(_mutex);
    _defaults = std::move(defaults);
    return true;
}

void AdapterManagerI::deactivate() {
    for (const Handle<AdapterI>& adapter : adapters())
        adapter->deactivate();
}

void AdapterManagerI::destroy() {
    std::vector<Handle<AdapterI>> closing;
    {
        std::lock_guard lock(_mutex);
        _destroyed = true;
        closing.swap(_adapters);
    }
    for (const Handle<AdapterI>& adapter : closing)
        adapter->close();
}

void AdapterManagerI::updateStatistics() {
    for (const Handle<AdapterI>& adapter : adapters())
        adapter->updateStatistics();
}

AdapterManagerI::Defaults AdapterManagerI::defaults() const {
    std::lock_guard lock(_mutex);
    return _defaults;
}

std::vector<Handle<AdapterI>> AdapterManagerI::adapters() const {
    std::lock_guard lock(_mutex);
    return _adapters;
}

} // namespace Common
