#include "rtc/src/Common/net/NetTcpListenI.h"

#include "rtc/src/Common/net/NetLog.h"
#include "rtc/src/Common/net/NetTcpConnI.h"
#include "rtc/src/Common/net/Sockets.h"

namespace Common {

Handle<NetTcpListenI> NetTcpListenI::open(const std::shared_ptr<NetContext>& context, const net_addr& local,
                                          const Handle<NetReceiver>& receiver) {
    Descriptor socket = socket_tcp_listen(local);
    if (!socket)
        return {};
    const Handle<NetTcpListenI> listener = new NetTcpListenI(context, std::move(socket), receiver);
    return listener->_entity.watch(*listener, false, "net_tcp_listen") ? listener : nullptr;
}

void NetTcpListenI::onRead() {
    Descriptor accepted = _entity.accept();
    const Handle<NetReceiver> listening = _receiver;
    if (!accepted || !listening)
        return;
    const Handle<NetTcpConnI> conn = NetTcpConnI::adopt(_context, std::move(accepted));
    if (!conn)
        return;

    if (const Handle<NetReceiver> receiver = listening->recvConnection(conn)) {
        conn->attachReceiver(receiver);
        logNetwork(LogDebug, "tcp recvConnection from:", conn->remote().text());
    } else {
        logNetwork(LogWarning, "tcp recvConnection failed");
        conn->close();
    }
}

Handle<NetReceiver> NetTcpListenI::shut() {
    const std::lock_guard lock(_mutex);
    _entity.close();
    return std::exchange(_receiver, nullptr);
}

} // namespace Common
