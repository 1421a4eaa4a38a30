#include "rtc/src/Common/runtime/agents/AgentManagerI.h"

#include "Common/Log.h"
#include "Common/Random.h"
#include "Common/Time.h"
#include "Common/Util.h"
#include "rtc/src/Common/runtime/agents/ObjectAgentI.h"
#include "rtc/src/Common/runtime/agents/ResolvedEndpoints.h"
#include "rtc/src/Common/transport/AppContext.h"
#include "rtc/src/toolbox/Digest.h"

#include <algorithm>

namespace Common {
namespace {

constexpr unsigned CheckInterval = 30'000;
constexpr unsigned RestartDelay = 1000;

// A cached agent holds its connection, so no other can come to have the same address.
String cacheKeyOf(const String& objectId, const Handle<ConnectionI>& connection) {
    return connection ? objectId + ":" + String(reinterpret_cast<long long>(connection.get())) : objectId;
}

} // namespace

AgentManagerI::AgentManagerI(const Handle<AppContext>& context, const Handle<EventManagerI>& events,
                             const Handle<ConnectionManagerI>& connections, const Handle<LocateManagerI>& locating,
                             const Handle<AdapterManagerI>& adapters)
    : _context(context), _events(events), _connections(connections), _locating(locating), _adapters(adapters) {
    setMagicSeed(String());
}

Handle<ObjectAgent> AgentManagerI::createAgent(const String& objectId, const Handle<ConnectionI>& connection) {
    const String key = cacheKeyOf(objectId, connection);
    if (Handle<ObjectAgentI> agent = findCached(key))
        return agent;
    ObjectId id;
    if (!decodeObjectId(objectId, id)) {
        log(LogError, "Common", "AgentManagerI::createAgent invalid objectId:" + objectId);
        return nullptr;
    }
    return addAgent(id, connection, key);
}

Handle<ObjectAgent> AgentManagerI::createAgent(const ObjectId& id, const Handle<ConnectionI>& connection, bool cached) {
    const String key = cached ? cacheKeyOf(encodeObjectId(id), connection) : String();
    const Handle<ObjectAgentI> agent = findCached(key);
    return agent ? agent : addAgent(id, connection, key);
}

Handle<ObjectAgentI> AgentManagerI::findCached(const String& key) {
    std::lock_guard lock(_agentsMutex);
    const auto entry = _cache.find(key);
    if (entry == _cache.end())
        return nullptr;
    entry->second.useTicks = getCurTicks();
    return entry->second.agent;
}

Handle<ObjectAgentI> AgentManagerI::addAgent(const ObjectId& id, const Handle<ConnectionI>& connection,
                                             const String& cacheKey) {
    const Handle<ObjectAgentI> agent = makeHandle<ObjectAgentI>(this, id, connection);
    const unsigned now = getCurTicks();

    std::lock_guard lock(_agentsMutex);
    const bool cached = !cacheKey.empty() && !_closed;
    if (cached) {
        const auto [entry, isNew] = _cache.try_emplace(cacheKey, Cached{agent, now});
        if (!isNew)
            return entry->second.agent;
    }
    _places[agent.get()] = _living.insert(_living.end(), {agent.get(), now, cached ? cacheKey : String()});
    return agent;
}

void AgentManagerI::removeAgent(const ObjectAgentI* agent) {
    std::lock_guard lock(_agentsMutex);
    if (const auto place = _places.extract(agent))
        _living.erase(place.mapped());
}

void AgentManagerI::setMagicSeed(const String& seed) {
    const auto identity = rtc::md5((seed + createRandId()).view());
    std::lock_guard lock(_magicMutex);
    _identity = identity;
}

String AgentManagerI::nextMagic() {
    std::array<char, 20> magic;
    std::unique_lock lock(_magicMutex);
    auto next = std::copy(_identity.begin(), _identity.end(), magic.begin());
    const unsigned sequence = _sequence++;
    lock.unlock();
    for (const int shift : {24, 16, 8, 0})
        *next++ = char(sequence >> shift);
    return String(magic.data(), int(magic.size()));
}

void AgentManagerI::schd() {
    checkAgents();
    for (const Handle<ResolvedEndpoints>& keeper : takeKeepers()) {
        if (keeper->schd())
            lookAfter(keeper);
    }
    while (const Handle<AgentCallI> call = takeRestart(RestartDelay))
        call->start();
}

void AgentManagerI::checkAgents() {
    std::vector<Handle<ObjectAgentI>> evicted;
    std::vector<Handle<ObjectAgentI>> due;
    {
        std::lock_guard lock(_agentsMutex);
        const unsigned now = getCurTicks();
        while (!_living.empty() && now - _living.front().checkTicks >= CheckInterval) {
            _living.splice(_living.end(), _living, _living.begin());
            Living& living = _living.back();
            living.checkTicks = now;

            const auto entry = _cache.find(living.cacheKey);
            if (entry != _cache.end() && (_cache.size() > _cacheSize || now - entry->second.useTicks > _cacheTimeout)) {
                evicted.push_back(entry->second.agent);
                _cache.erase(entry);
                living.cacheKey.clear();
            } else if (Handle<ObjectAgentI> agent = Handle<ObjectAgentI>::ifAlive(living.agent)) {
                due.push_back(std::move(agent));
            }
        }
    }
    for (const Handle<ObjectAgentI>& agent : due)
        agent->dropStale();
}

bool AgentManagerI::addRestart(const Handle<AgentCallI>& call) {
    std::lock_guard lock(_restartsMutex);
    if (_restartsOpen)
        _restarts.push_back({call, getCurTicks()});
    return _restartsOpen;
}

Handle<AgentCallI> AgentManagerI::takeRestart(unsigned minWait) {
    std::lock_guard lock(_restartsMutex);
    if (_restarts.empty() || getCurTicks() - _restarts.front().sinceTicks < minWait)
        return nullptr;
    Handle<AgentCallI> call = std::move(_restarts.front().call);
    _restarts.pop_front();
    return call;
}

void AgentManagerI::lookAfter(const Handle<ResolvedEndpoints>& list) {
    {
        std::lock_guard lock(_restartsMutex);
        if (_restartsOpen) {
            _keepers.insert(list);
            return;
        }
    }
    list->close();
}

std::set<Handle<ResolvedEndpoints>> AgentManagerI::takeKeepers() {
    std::lock_guard lock(_restartsMutex);
    return std::exchange(_keepers, {});
}

void AgentManagerI::openRestarts() {
    std::lock_guard lock(_restartsMutex);
    _restartsOpen = true;
}

void AgentManagerI::closeRestarts() {
    {
        std::lock_guard lock(_restartsMutex);
        _restartsOpen = false;
    }
    for (const Handle<ResolvedEndpoints>& keeper : takeKeepers())
        keeper->close();
    while (const Handle<AgentCallI> call = takeRestart(0))
        call->conclude();
}

void AgentManagerI::close() {
    closeRestarts();
    std::map<String, Cached> dropped;
    std::lock_guard lock(_agentsMutex);
    _closed = true;
    dropped.swap(_cache);
}

void AgentManagerI::updateStatistics() {
    const Configuration& config = _context->config;
    _requestTimeout = config.number("RequestTimeout", 180, 6, 3600) * 1000;
    const int cacheSize = config.number("AgentManager.CacheSize", 10'000, 100);
    const int cacheTimeout = config.number("AgentManager.CacheTimeout", 1800, 180, INT_MAX / 1000) * 1000;

    Statistics& statistics = _context->statistics;
    statistics.set("AgentManager.RequestTimeout", _requestTimeout);
    statistics.set("AgentManager.CacheSize", cacheSize);
    statistics.set("AgentManager.CacheTimeout", cacheTimeout);

    std::lock_guard lock(_agentsMutex);
    _cacheSize = cacheSize;
    _cacheTimeout = cacheTimeout;
    statistics.set("AgentManager.CacheAgents", _cache.size());
    statistics.set("AgentManager.AllAgents", _living.size());
}

} // namespace Common
