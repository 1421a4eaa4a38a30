#pragma once

#include "Common/Evictor.h"
#include "Common/Time.h"

#include <list>
#include <map>
#include <mutex>
#include <optional>

namespace Common {

class EvictorManagerI;
struct AppContext;

class ObjectEvictorI final : public ObjectEvictor {
public:
    ObjectEvictorI(const Handle<EvictorManagerI>& manager, const Handle<AppContext>& context, const String& name,
                   const Handle<ObjectLoader>& loader);

    void locate(const ObjectId& id, const Handle<ServerLocateResult>& result) override;
    void close() override;
    Handle<ObjectServer> find(const ObjectId& id) override;
    void evict(const ObjectId& id) override { evictIf(id, nullptr); }

    /// Offers the loader the objects that are idle or too many, and has it validate those that are due.
    void schd();
    void updateStatistics();

private:
    struct LruEntry {
        const ObjectId* key; ///< in `_objects`
        unsigned ticks;
    };
    /// The least recently used entry is first.
    using LruList = std::list<LruEntry>;

    struct Node {
        Handle<ObjectServer> server;
        LruList::iterator locateEntry;
        LruList::iterator validationEntry;
        unsigned locates = 0;
    };
    using Objects = std::map<ObjectId, Node>;

    /// An object, and whom to ask about it once the lock is released.
    struct Candidate {
        ObjectId key;
        Handle<ObjectServer> server;
        Handle<ObjectLoader> loader;
        /// Set for a verdict of "idle", which doesn't hold once the object has been located again.
        std::optional<unsigned> locates;
    };

    Handle<ObjectServer> findOrLoad(const ObjectId& id);
    Handle<ObjectServer> use(const ObjectId& id);
    void insert(const ObjectId& id, const Handle<ObjectServer>& server);
    void evictIf(const ObjectId& id, const Candidate* judged);

    template <class Verdict>
    void review(LruList& list, unsigned maxAge, size_t maxSize, Verdict mustGo);
    std::optional<Candidate> takeDue(LruList& list, unsigned maxAge, size_t maxSize);

    const Handle<EvictorManagerI> _manager;
    const Handle<AppContext> _context;
    const String _name;
    std::atomic<unsigned> _evictorSize = 100'000;
    std::atomic<unsigned> _cacheTimeout = 3'600'000;
    std::atomic<unsigned> _validTimeout = 3'600'000;

    std::mutex _mutex;
    Handle<ObjectLoader> _loader; ///< empty once it is closed
    Objects _objects;
    LruList _byLocate;
    LruList _byValidation;
    RateCounter _locates;
    long long _cacheMatch = 0;
    long long _cacheMismatch = 0;
    long long _locateFailed = 0;
};

} // namespace Common
