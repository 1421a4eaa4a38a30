#pragma once

#include "rtc/src/Common/net/NetSocket.h"

#include <mutex>

namespace Common {

/// A listening TCP socket; it offers every connection to its receiver.
class NetTcpListenI final : public NetSocket {
public:
    /// Empty on failure.
    static Handle<NetTcpListenI> open(const std::shared_ptr<NetContext>& context, const net_addr& local,
                                      const Handle<NetReceiver>& receiver);

    void close() override { shut(); }
    String getProtocol() override { return "tcp"; }

    void onRead() override;
    void closeOnError() override { _context->notices.post(NetNotices::ConnClose, shut()); }

private:
    NetTcpListenI(const std::shared_ptr<NetContext>& context, Descriptor socket, const Handle<NetReceiver>& receiver)
        : NetSocket(context, std::move(socket)), _receiver(receiver) {}

    /// The first caller gets the receiver.
    Handle<NetReceiver> shut();

    std::mutex _mutex;
    Handle<NetReceiver> _receiver;
};

} // namespace Common
