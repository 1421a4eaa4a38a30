#include "rtc/src/Common/runtime/evictors/ObjectEvictorI.h"

#include "rtc/src/Common/runtime/evictors/EvictorManagerI.h"
#include "rtc/src/Common/transport/AppContext.h"
#include "rtc/src/Common/transport/FailureFrom.h"

namespace Common {
namespace {

void release(ObjectLoader& loader, const ObjectId& key, const Handle<ObjectServer>& server) {
    guarded("ObjectLoader::release", [&] { loader.release(key, server); });
}

template <class LruList>
void touch(LruList& list, typename LruList::iterator entry) {
    entry->ticks = getCurTicks();
    list.splice(list.end(), list, entry);
}

} // namespace

ObjectEvictorI::ObjectEvictorI(const Handle<EvictorManagerI>& manager, const Handle<AppContext>& context,
                               const String& name, const Handle<ObjectLoader>& loader)
    : _manager(manager), _context(context), _name(name), _loader(loader) {}

void ObjectEvictorI::locate(const ObjectId& id, const Handle<ServerLocateResult>& result) {
    result->onLocated(findOrLoad(id), false, String());
}

Handle<ObjectServer> ObjectEvictorI::findOrLoad(const ObjectId& id) {
    std::unique_lock lock(_mutex);
    _locates.add(1);
    if (Handle<ObjectServer> cached = use(id); cached || !_loader)
        return cached;

    const Handle<ObjectLoader> loader = _loader;
    lock.unlock();
    const Handle<ObjectServer> loaded = loader->load(id);
    lock.lock();

    // Meanwhile another thread may have loaded the same, or closed the evictor.
    Handle<ObjectServer> server = use(id);
    const bool isKept = !server && loaded && _loader;
    if (isKept)
        insert(id, server = loaded);
    else if (!server)
        ++_locateFailed;
    lock.unlock();

    if (loaded && !isKept)
        release(*loader, id, loaded);
    return server;
}

// The caller holds the lock.
Handle<ObjectServer> ObjectEvictorI::use(const ObjectId& id) {
    const auto object = _objects.find(id);
    if (object == _objects.end())
        return nullptr;
    touch(_byLocate, object->second.locateEntry);
    ++object->second.locates;
    ++_cacheMatch;
    return object->second.server;
}

// The caller holds the lock.
void ObjectEvictorI::insert(const ObjectId& id, const Handle<ObjectServer>& server) {
    ObjectId key;
    key.identity = id.identity;
    key.categories = id.categories;
    const auto object = _objects.try_emplace(std::move(key)).first;
    const LruEntry entry{&object->first, getCurTicks()};
    object->second = {server, _byLocate.insert(_byLocate.end(), entry),
                      _byValidation.insert(_byValidation.end(), entry)};
    ++_cacheMismatch;
}

Handle<ObjectServer> ObjectEvictorI::find(const ObjectId& id) {
    std::lock_guard lock(_mutex);
    const auto object = _objects.find(id);
    return object == _objects.end() ? nullptr : object->second.server;
}

// A verdict on one server doesn't hold for another that has been loaded in its place since.
void ObjectEvictorI::evictIf(const ObjectId& id, const Candidate* judged) {
    std::unique_lock lock(_mutex);
    const auto object = _objects.find(id);
    if (object == _objects.end())
        return;
    const Node& node = object->second;
    if (judged && (judged->server != node.server || (judged->locates && judged->locates != node.locates)))
        return;
    _byLocate.erase(object->second.locateEntry);
    _byValidation.erase(object->second.validationEntry);
    const Objects::node_type evicted = _objects.extract(object);
    const Handle<ObjectLoader> loader = _loader;
    lock.unlock();
    release(*loader, evicted.key(), evicted.mapped().server);
}

void ObjectEvictorI::close() {
    std::unique_lock lock(_mutex);
    const Handle<ObjectLoader> loader = std::move(_loader);
    const Objects objects = std::exchange(_objects, {});
    const LruList list = std::exchange(_byLocate, {});
    _byValidation.clear();
    lock.unlock();
    if (!loader)
        return;

    for (const LruEntry& entry : list)
        release(*loader, *entry.key, objects.at(*entry.key).server);
    _manager->remove(_name);
}

void ObjectEvictorI::schd() {
    review(_byLocate, _cacheTimeout, _evictorSize,
           [](const Candidate& c) { return c.loader->canEvict(c.key, c.server); });
    review(_byValidation, _validTimeout, SIZE_MAX,
           [](const Candidate& c) { return !c.loader->validate(c.key, c.server); });
}

// Goes through the list once at most: a loader that lets nothing go would keep an overfull list going round for ever.
template <class Verdict>
void ObjectEvictorI::review(LruList& list, unsigned maxAge, size_t maxSize, Verdict mustGo) {
    std::unique_lock lock(_mutex);
    const size_t length = list.size();
    lock.unlock();

    for (size_t asked = 0; asked < length; ++asked) {
        const std::optional<Candidate> due = takeDue(list, maxAge, maxSize);
        if (!due)
            return;
        guarded("ObjectEvictorI::schd", [&] {
            if (mustGo(*due))
                evictIf(due->key, &*due);
        });
    }
}

std::optional<ObjectEvictorI::Candidate> ObjectEvictorI::takeDue(LruList& list, unsigned maxAge, size_t maxSize) {
    std::lock_guard lock(_mutex);
    if (list.empty() || (list.size() <= maxSize && getCurTicks() - list.front().ticks < maxAge))
        return std::nullopt;
    const ObjectId& key = *list.front().key;
    touch(list, list.begin());
    const Node& node = _objects.at(key);
    return Candidate{key, node.server, _loader, &list == &_byLocate ? std::optional(node.locates) : std::nullopt};
}

void ObjectEvictorI::updateStatistics() {
    Statistics& statistics = _context->statistics;
    const auto setting = [&](const char* key, int fallback, int lowest, int scale) {
        const int value = _context->config.number(_name + key, fallback, lowest, INT_MAX / scale) * scale;
        statistics.set(_name + key, value);
        return value;
    };
    _evictorSize = setting(".EvictorSize", 100'000, 1000, 1);
    _cacheTimeout = setting(".CacheTimeout", 3600, 180, 1000);
    _validTimeout = setting(".ValidTimeout", 3600, 180, 1000);

    std::lock_guard lock(_mutex);
    statistics.set(_name + ".CacheObjects", _objects.size());
    statistics.set(_name + ".AvgLocates", _locates.getRate().perSecond);
    statistics.set(_name + ".CacheMatch", _cacheMatch);
    statistics.set(_name + ".CacheMismatch", _cacheMismatch);
    statistics.set(_name + ".LocateFailed", _locateFailed);
}

} // namespace Common
