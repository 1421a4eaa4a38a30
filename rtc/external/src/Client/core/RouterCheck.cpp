#include "rtc/external/src/Client/core/RouterCheck.h"

#include "rtc/external/src/AccessRouter/AccessRouter.h"

using AccessRouter::AccessRouterAgent;

namespace Client {
namespace {

constexpr unsigned PatienceMs = 4000;

} // namespace

void RouterCheck::start(const Handle<ObjectAgent>& router) {
    if (_call.isOutstanding())
        return;
    _since.restart();
    _call.start([agent = AccessRouterAgent(router)](auto& done) { agent.keepAlive_begin(done); },
                [](int, const auto&) {});
}

bool RouterCheck::takeFailure() {
    const bool hasFailed = _call.isOutstanding() && _since.elapsed() >= PatienceMs;
    if (hasFailed)
        _call.cancel();
    return hasFailed;
}

} // namespace Client
