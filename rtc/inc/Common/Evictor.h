#pragma once

#include "Common/Adapter.h"

namespace Common {

/// Makes and judges the servers of an evictor. It is called on any thread with no lock held, and may call the evictor.
/// The ids that stand for cached objects have only an identity and categories.
class ObjectLoader : public virtual Shared {
public:
    /// Empty when there is no such object. What it throws fails the request.
    virtual Handle<ObjectServer> load(const ObjectId& id) = 0;
    /// Asked once in each "<name>.ValidTimeout"; false evicts the object.
    virtual bool validate(const ObjectId& key, const Handle<ObjectServer>& server) = 0;
    /// Asked when the object has been idle for "<name>.CacheTimeout", or there are more than "<name>.EvictorSize".
    virtual bool canEvict(const ObjectId& key, const Handle<ObjectServer>& server) = 0;
    /// Once for each server that was loaded: when it has left the cache, or lost the race to enter it.
    virtual void release(const ObjectId& key, const Handle<ObjectServer>& server) = 0;
};

/// A server locator that loads servers on demand and keeps them while they are used. Its creator adds it to an adapter
/// for a category. Any thread may use it.
class ObjectEvictor : public ServerLocator {
public:
    /// Evicts every object, lets the loader go and frees the name; from then on it finds nothing.
    virtual void close() = 0;
    /// The cached server, if there is one. This loads nothing and doesn't count as a use.
    virtual Handle<ObjectServer> find(const ObjectId& id) = 0;
    virtual void evict(const ObjectId& id) = 0;
};

} // namespace Common
