#include "rtc/src/Common/net/NetNotices.h"

#include "rtc/src/Common/net/NetLog.h"
#include "rtc/src/Common/net/NetPoll.h"

namespace Common {

void NetNotices::post(Kind kind, Handle<NetReceiver> receiver) {
    if (!receiver)
        return;
    const std::lock_guard lock(_mutex);
    if (_closed) {
        delayRelease(receiver);
        return;
    }
    _queues[kind].push_back(std::move(receiver));
    if (!_pending.exchange(true))
        _poll.wake();
}

void NetNotices::deliver() {
    if (!_pending)
        return;
    constexpr std::array Calls = {&NetReceiver::onConnReady, &NetReceiver::onSendReady, &NetReceiver::onConnClose};
    const Queues queues = take();
    for (size_t kind = 0; kind < KindCount; ++kind)
        for (const Handle<NetReceiver>& receiver : queues[kind])
            guarded("receiver", [&] { (receiver.get()->*Calls[kind])(); });
}

void NetNotices::close() {
    {
        const std::lock_guard lock(_mutex);
        _closed = true;
    }
    take();
}

NetNotices::Queues NetNotices::take() {
    const std::lock_guard lock(_mutex);
    _pending = false;
    return std::exchange(_queues, {});
}

} // namespace Common
