#include "rtc/external/src/Client/core/CallSlot.h"

namespace Client {

void CallSlot::start(Send send, OnReply onReply) {
    _outstanding = true;
    // The handle keeps the client alive, and with it this slot.
    auto complete = [this, client = Handle<ClientCore>(&_core), serial = ++_serial,
                     onReply = std::move(onReply)](int result, const Handle<IputStream>& reply) {
        const ClientCore::Lock lock(*client);
        if (serial == _serial && std::exchange(_outstanding, false))
            onReply(result, reply);
    };
    _core.afterUnlock(
        [send = std::move(send), completion = Common::makeAsync(std::move(complete))] { send(completion); });
}

} // namespace Client
