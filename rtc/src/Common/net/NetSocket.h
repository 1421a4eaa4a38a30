#pragma once

#include "Common/Net.h"
#include "rtc/src/Common/net/NetContext.h"
#include "rtc/src/Common/net/NetEntity.h"

#include <memory>

namespace Common {

/// What the senders that own a socket have in common. The socket closes with the last handle at the latest.
class NetSocket : public NetSender, public NetListener {
public:
    int getSocket() override;
    bool getLocal(String& host, int& port) override;
    /// A listener's answer: none.
    bool getRemote(String& host, int& port) override;

protected:
    NetSocket(std::shared_ptr<NetContext> context, Descriptor socket)
        : _context(std::move(context)), _entity(_context->poll, std::move(socket)) {}

    const std::shared_ptr<NetContext> _context;
    net_entity _entity;
};

} // namespace Common
