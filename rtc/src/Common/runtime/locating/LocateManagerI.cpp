#include "rtc/src/Common/runtime/locating/LocateManagerI.h"

#include "Common/FrameworkAgents.h"
#include "Common/Log.h"
#include "rtc/src/Common/runtime/adapters/AdapterI.h"
#include "rtc/src/Common/runtime/locating/LocateEndpoints.h"
#include "rtc/src/Common/runtime/locating/LocateObjectAdapterI.h"
#include "rtc/src/Common/transport/AppContext.h"
#include "rtc/src/Common/transport/Upcalls.h"

namespace Common {

LocateManagerI::LocateManagerI(const Handle<AppContext>& context, const Handle<ConnectionManagerI>& connections)
    : _context(context), _connections(connections) {}

template <class List, class... Arguments>
Handle<EndpointList> LocateManagerI::listFrom(LocateCache Known::*cache, const String& key, bool cached,
                                              Arguments... arguments) {
    const auto make = [&]() -> Handle<LocateList> { return makeHandle<List>(this, arguments..., key, cached); };
    std::lock_guard lock(_mutex);
    return cached ? (_known.*cache).findOrAdd(key, make) : make();
}

Handle<EndpointList> LocateManagerI::getEndpointList(const ObjectId& id, bool cached) {
    if (_context->isOtherCloud(id))
        return getAdapterEndpointList("$" + id.suffix, cached);
    if (!id.adapter.empty())
        return getAdapterEndpointList(id.adapter, cached);
    if (id.categories.empty())
        return listFrom<LocateObjectI>(&Known::objects, id.identity, cached);
    return getCategoryEndpointList(id, cached);
}

Handle<EndpointList> LocateManagerI::getAdapterEndpointList(const String& adapter, bool cached) {
    return listFrom<LocateAdapterI>(&Known::adapters, adapter, cached);
}

Handle<EndpointList> LocateManagerI::getCategoryEndpointList(const ObjectId& id, bool cached) {
    const String& category = id.categories.front();
    std::unique_lock lock(_mutex);
    if (Handle<LocateList> list = cached ? _known.categories.find(category) : nullptr)
        return list;

    auto entry = _known.categoryLocators.find(category);
    if (entry == _known.categoryLocators.end()) {
        lock.unlock();
        const String text = _context->config.text("Locators." + category);
        if (text.empty())
            return listFrom<LocateCategoryI>(&Known::categories, category, cached);
        const CategoryLocator made{text, createAgent(text)};
        lock.lock();
        entry = _known.categoryLocators.try_emplace(category, made).first;
    }
    const Handle<ObjectAgent> objectLocator = entry->second.agent;
    lock.unlock();
    return listFrom<LocateObjectAdapterI>(&Known::objectAdapters, encodeObjectIdPath(id), cached, objectLocator);
}

Handle<ObjectAgent> LocateManagerI::createAgent(const String& objectId) {
    const Handle<AgentFactory> agents = _agents;
    return agents ? agents->createAgent(objectId, nullptr) : nullptr;
}

Handle<ObjectAgent> LocateManagerI::locatorFor(const StrSet& identities) {
    std::lock_guard lock(_mutex);
    return !_known.locator || identities.count(_known.locatorIdentity) ? _known.bootstrap : _known.locator;
}

Handle<CallParams> LocateManagerI::credentials(const String& password) const {
    Handle<CallParams> params = CallParams::create();
    params->setParam("LocateIdentity", _identity);
    params->setParam("LocatePassword", password);
    return params;
}

void LocateManagerI::updateAdapter(const Handle<AdapterI>& adapter, const EndpointVec& endpoints,
                                   const StrSet& categories, const StrSet& identities) {
    const LocatorAgent agent = locatorFor(identities);
    if (!agent)
        return log(LogError, "Common", "LocateManagerI::updateAdapter no locator");

    adapter->publishing = true;
    const auto onAnswer = [adapter](int result, const Handle<IputStream>& reply) {
        adapter->publishing = false;
        if (!LocatorAgent::updateAdapter_end(result, reply)) {
            log(LogInfo, "Common",
                "LocateManagerI::updateAdapter result failed:" + adapter->getName() + ":" + getLastReason());
        }
    };
    agent.updateAdapter_begin(makeAsync(onAnswer), adapter->getName(), endpoints, categories, identities,
                              credentials(_writePassword));
}

void LocateManagerI::schd() {
    LocateCache::Lists dropped;
    std::lock_guard lock(_mutex);
    for (LocateCache* cache : {&_known.adapters, &_known.categories, &_known.objects})
        cache->sweep(dropped, _locatorTimeout);
    _known.objectAdapters.sweep(dropped, _objectCacheTimeout, _objectCacheSize);
}

void LocateManagerI::updateStatistics() {
    const Configuration& config = _context->config;
    _locatorTimeout = config.number("LocateManager.LocatorTimeout", 1800, 180, 86'400) * 1000;
    _objectCacheTimeout = config.number("LocateManager.ObjectCacheTimeout", 1800, 180, 86'400) * 1000;
    _objectCacheSize = config.number("LocateManager.ObjectCacheSize", 10'000, 100);
    _identity = config.find("LocateManager.Identity").value_or(_identity);
    _readPassword = config.find("LocateManager.ReadPassword").value_or(_readPassword);
    _writePassword = config.find("LocateManager.WritePassword").value_or(_writePassword);
    applyLocators(config.text("Locators"));

    Statistics& statistics = _context->statistics;
    statistics.set("LocateManager.LocatorTimeout", _locatorTimeout);
    statistics.set("LocateManager.ObjectCacheTimeout", _objectCacheTimeout);
    statistics.set("LocateManager.ObjectCacheSize", _objectCacheSize);

    std::vector<CategoryLocator> replaced;
    std::lock_guard lock(_mutex);
    std::erase_if(_known.categoryLocators, [&](const auto& entry) {
        if (config.text("Locators." + entry.first) == entry.second.text)
            return false;
        replaced.push_back(entry.second);
        return true;
    });
    statistics.set("LocateManager.AdapterItems", _known.adapters.size());
    statistics.set("LocateManager.CategoryItems", _known.categories.size());
    statistics.set("LocateManager.ObjectItems", _known.objects.size());
    statistics.set("LocateManager.ObjectAdapterItems", _known.objectAdapters.size());
    statistics.set("LocateManager.CategoryLocatorItems", _known.categoryLocators.size());
}

void LocateManagerI::applyLocators(const String& text) {
    const int colon = text.find(':', 0);
    if (std::lock_guard lock(_mutex); colon <= 0 || text == _known.locatorsText)
        return;

    const String identity = text.substr(0, colon);
    Handle<ObjectAgent> bootstrap = createAgent(text);
    Handle<ObjectAgent> locator = createAgent(identity);
    for (const Handle<ObjectAgent>& agent : {bootstrap, locator}) {
        if (agent)
            agent->setUrgent(true);
    }

    std::lock_guard lock(_mutex);
    _known.locatorsText = text;
    _known.locatorIdentity = identity;
    std::swap(_known.bootstrap, bootstrap);
    std::swap(_known.locator, locator);
}

void LocateManagerI::deactivate() {
    Known forgotten;
    std::lock_guard lock(_mutex);
    std::swap(_known, forgotten);
}

void LocateManagerI::close() {
    _agents = nullptr;
    deactivate();
}

} // namespace Common
