#include "rtc/external/src/Client/core/ClientCore.h"

#include "Common/Connection.h"
#include "Common/Log.h"

namespace Client {

ClientCore::Lock::~Lock() {
    const auto actions = std::exchange(_core._actions, {});
    _core._mutex.unlock();
    for (const auto& action : actions)
        Common::guarded("call-back", action);
}

void ClientCore::tellListener(std::function<void(ClientListener&)> tell) {
    if (listener)
        afterUnlock([told = listener, tell = std::move(tell)] { tell(*told); });
}

void ClientCore::release(Handle<Common::Connection>& connection) {
    if (connection)
        afterUnlock([released = std::move(connection)] { released->release(); });
}

Handle<ObjectAgent> ClientCore::createDirectAgent(const String& objectId) const {
    Handle<ObjectAgent> agent = application->createAgent(objectId, false);
    if (agent) {
        agent->setTimeout(DirectCallTimeout);
        agent->setNetworkErrorRetry(NetworkErrorRetry);
        agent->setConnCache(false);
    }
    return agent;
}

} // namespace Client
