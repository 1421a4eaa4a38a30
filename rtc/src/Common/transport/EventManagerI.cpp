#include "rtc/src/Common/transport/EventManagerI.h"

namespace Common {

EventManagerI::EventManagerI(const Handle<AppContext>& context)
    : _context(context), _pool(makeHandle<ProcessorPool>()) {}

void EventManagerI::schd() {
    _serverCalls.schd();
    _agentCalls.schd();
    _callCache.purge();
    _pool->schd();
}

void EventManagerI::applyConfigs() {
    Statistics& statistics = _context->statistics;
    const auto setting = [&](const char* key, int fallback, int lowest, int highest, int scale = 1) {
        const int value = _context->config.number(key, fallback, lowest, highest) * scale;
        statistics.set(key, value);
        return value;
    };
    const int maxWorking = setting("EventManager.MaxProcessors", 1, 1, 16);
    _pool->setLimits(maxWorking, setting("EventManager.MaxThreads", 10000, maxWorking + 16, 100000));
    _callCache.setLimits(size_t(setting("EventManager.CacheCallCount", 100000, 100, INT_MAX)),
                         unsigned(setting("EventManager.CacheCallTimeout", 60, 6, 600, 1000)));

    _pool->publish(statistics);
    statistics.set("EventManager.CacheCalls", static_cast<long long>(_callCache.size()));
    _serverCalls.publish(statistics, "Server");
    _agentCalls.publish(statistics, "Agent");
}

void EventManagerI::close() {
    _pool->abandon();
    _callCache.clear();
    _runningCalls.clear();
}

} // namespace Common
