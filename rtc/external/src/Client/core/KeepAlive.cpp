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

void KeepAlive::keepRouterBusy() {
    const AccessRouter::AccessRouterAgent router(_session.router());
    const unsigned lastCall = router->getLastTicks();
    if (_mediaRefs > 0 && Common::getCurTicks() - lastCall >= RouterIdleLimit)
        _core.afterUnlock([router] { router.keepAlive_begin(nullptr); });
}

} // namespace Client
