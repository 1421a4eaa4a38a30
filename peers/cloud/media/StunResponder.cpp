#include "peers/cloud/media/StunResponder.h"

#include "Common/Random.h"
#include "Common/Util.h"
#include "rtc/external/src/Stun/StunMessage.h"

using namespace Common;

namespace peers {
namespace {

/// Lives for one datagram, so that nothing is remembered of a requester.
class Requester final : public NetReceiver {
public:
    explicit Requester(Handle<NetSender> sender) : _sender(std::move(sender)) {}

    using NetReceiver::recvData;
    void recvData(const unsigned char* data, int len) override {
        const auto binding = Stun::decodeBinding({data, std::size_t(len)});
        if (Stun::Address from; binding && binding->isRequest && _sender->getRemote(from.host, from.port)) {
            if (const auto success = Stun::encodeBindingSuccess(binding->id, from))
                _sender->send(*success);
        }
        _sender->close();
    }

private:
    const Handle<NetSender> _sender;
};

struct Acceptor final : NetReceiver {
    Handle<NetReceiver> recvConnection(const Handle<NetSender>& sender) override {
        return makeHandle<Requester>(sender);
    }
};

String anyLoopbackAddress() {
    const auto octet = [] { return 1 + getRand(253); };
    return formatString("127.%u.%u.%u", octet(), octet(), octet());
}

} // namespace

StunResponder::StunResponder(NetDriver& driver)
    : _host(anyLoopbackAddress()), _socket(driver.listen("udp", _host, Stun::ServerPort, makeHandle<Acceptor>())) {}

StunResponder::~StunResponder() {
    if (_socket)
        _socket->close();
}

} // namespace peers
