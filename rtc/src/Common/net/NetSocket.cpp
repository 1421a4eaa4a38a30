#include "rtc/src/Common/net/NetSocket.h"

#include "rtc/src/Common/net/Sockets.h"

namespace Common {

int NetSocket::getSocket() {
    return _entity.use(0, [](int fd) { return fd; });
}

bool NetSocket::getLocal(String& host, int& port) {
    return _entity.use(false, [&](int fd) { return net_addr_to_text(socket_local_addr(fd), host, port); });
}

bool NetSocket::getRemote(String& host, int& port) {
    return net_addr_to_text(net_addr(), host, port);
}

} // namespace Common
