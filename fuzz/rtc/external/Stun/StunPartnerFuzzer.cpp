// Any bytes from the other end of a STUN connection, over UDP or TCP.
#include "rtc/external/src/Stun/StunConn.h"

#include <cstdlib>
#include <fuzzer/FuzzedDataProvider.h>

using namespace Common;

namespace {

struct Partner final : NetSender, Stun::StunListener, DataReceiver {
    using DataReceiver::onRecvData;
    using NetSender::send;

    int send(const Stream& data) override {
        lastSent = data;
        return data.size();
    }
    String getProtocol() override { return isTcp ? "tcp" : "udp"; }
    bool getRemote(String& host, int& port) override {
        host = "10.0.0.1";
        port = 1;
        return true;
    }
    void onMappedAddress(const Handle<Stun::StunConn>&, const String& host, int port) override {
        if (!hasAsked || !Stun::encodeBindingSuccess({}, {host, port}))
            std::abort();
    }
    void onRecvData(const Handle<Connection>&, const Stream& packet) override {
        if (isTcp && (packet.empty() || packet.size() > Stun::StunConn::MaxDataSize))
            std::abort();
    }

    bool isTcp = false;
    bool hasAsked = false;
    Stream lastSent;
};

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    FuzzedDataProvider input(data, size);
    const auto partner = makeHandle<Partner>();
    partner->isTcp = input.ConsumeBool();
    partner->hasAsked = input.ConsumeBool();
    const auto conn = makeHandle<Stun::StunConn>(partner, partner);
    conn->setSender(partner);
    if (partner->hasAsked)
        conn->startBinding();
    // No fuzzer would guess the transaction id.
    const Stream successHead = Stream("\1\1\0\0", 4) + partner->lastSent.slice(4);

    while (input.remaining_bytes() > 0) {
        const Stream head = input.ConsumeBool() ? successHead : Stream();
        auto bytes = input.ConsumeBytes<unsigned char>(input.ConsumeIntegralInRange<size_t>(1, 2048));
        bytes.insert(bytes.begin(), head.bytes().begin(), head.bytes().end());
        bytes.shrink_to_fit();
        conn->recvData(bytes.data(), int(bytes.size()));
    }
    conn->close();
    return 0;
}
