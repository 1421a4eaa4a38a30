#include "rtc/src/Common/net/NetUdpConnI.h"

#include "rtc/src/Common/net/Gather.h"

namespace Common {

int NetUdpConnI::send(const Stream& data) {
    if (_closed || data.empty())
        return 0;
    Gather<BufferRef::MaxPieces> datagram;
    datagram.add(data);
    return _socket->sendTo(_remote, datagram.pieces());
}

int NetUdpConnI::send(const unsigned char* data, int len) {
    if (_closed)
        return 0;
    iovec whole{const_cast<unsigned char*>(data), static_cast<size_t>(len)};
    return len > 0 ? _socket->sendTo(_remote, {&whole, 1}) : len;
}

void NetUdpConnI::close() {
    if (!_closed.exchange(true))
        _socket->removeConn(_remote);
}

} // namespace Common
