#include "rtc/src/Common/net/NetUdpConnI.h"

namespace Common {

int NetUdpConnI::send(const unsigned char* data, int len) {
    if (_closed)
        return 0;
    return len > 0 ? _socket->sendTo(_remote, {data, static_cast<size_t>(len)}) : len;
}

void NetUdpConnI::close() {
    if (!_closed.exchange(true))
        _socket->removeConn(_remote);
}

} // namespace Common
