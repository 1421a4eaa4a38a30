#include "rtc/external/src/Client/core/KeepAlive.h"

#include "rtc/external/src/AccessRouter/AccessRouter.h"

namespace Client {
namespace {

constexpr int ShortestPeriod = 60;
constexpr int LongestPeriod = 600;
constexpr unsigned RouterIdleLimit = 30'000;

} // namespace

void KeepAlive::setPeriod(int seconds) {
    logDebug("setKeepAlivePeriod:" + String(seconds));
    _timeout = unsigned(std::clamp(seconds, ShortestPeriod, LongestPeriod)) * 1000;
}

void KeepAlive::check(std::initializer_list<Handle<ObjectAgent>> routers) {
    if (isSparing())
        return;
    for (const Handle<ObjectAgent>& router : routers) {
        const unsigned lastCall = router->getLastTicks(); // before the clock, or it could lie in the future
        if (Common::getCurTicks() - lastCall >= RouterIdleLimit)
            ask(router);
    }
}

// Nobody waits for the answer: what counts is whether the connection stays.
void KeepAlive::ask(const Handle<ObjectAgent>& router) {
    _core.afterUnlock([agent = AccessRouter::AccessRouterAgent(router)] { agent.keepAlive_begin(nullptr); });
}

} // namespace Client
