// Whatever a peer sends on a connection, nothing crashes, hangs or leaks, and every call of ours gets one result.
#include "Common/NetStream.h"
#include "rtc/src/Common/transport/Compression.h"
#include "rtc/src/Common/transport/ConnectionI.h"
#include "rtc/src/Common/transport/ServerCallI.h"

#include <fuzzer/FuzzedDataProvider.h>

#include <cstdlib>

using namespace Common;

namespace {

struct Sink final : NetSender {
    using NetSender::send;
    int send(const Stream& data) override { return data.size(); }
};

struct Echo final : RequestReceiver {
    void request(const Handle<ServerCall>& call, const String&, const Stream&) override {
        String text;
        call->getParamsStream()->read(text);
        const auto reply = OputStream::create();
        reply->write(text);
        call->cmdResult(0, reply);
    }
};

struct CountedCall final : OutgoingCall {
    void cmdResult(int, const Stream&) override { ++results; }
    std::atomic<int> results = 0;
};

Stream takeBytes(FuzzedDataProvider& input) {
    return Stream(String(input.ConsumeRandomLengthString()));
}

/// Bytes, or what chance would hardly make of them: a well-formed request, or a compressed one.
Stream takeUnit(FuzzedDataProvider& input) {
    const int shape = input.ConsumeIntegralInRange(0, 2);
    Stream unit = takeBytes(input);
    if (shape == 0)
        return unit;
    const StrStrMap params{{"id", takeBytes(input).toString()}, {"__magic", takeBytes(input).toString()}};
    unit = encodeRequest(1, params, "command", unit);
    unit.putHeadByte(shape == 2 && zipData(unit) ? DataFlagZipped : DataRequest);
    return unit;
}

void feed(ConnectionI& connection, FuzzedDataProvider& input) {
    const auto recvBytes = [&](const Stream& bytes) {
        connection.getNetReceiver()->recvData(0, 0, bytes.bytes().data(), bytes.size());
    };
    if (input.ConsumeBool())
        return recvBytes(takeBytes(input));
    Stream unit = takeUnit(input);
    if (auto* stream = dynamic_cast<StreamReceiver*>(&connection))
        return input.ConsumeIntegral<uint8_t>() == 1 ? stream->onRecvReset() : stream->onRecvData(0, unit);
    unit.putHeadShort(-1);
    unit.putHeadInt(unit.size());
    recvBytes(unit);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const Handle<NetDriver> driver = NetDriver::create(32);
    const auto context = makeHandle<AppContext>("fuzz", StrStrMap());
    const auto events = makeHandle<EventManagerI>(context);
    const auto manager = makeHandle<ConnectionManagerI>(context, events, driver);
    manager->activate(nullptr);

    FuzzedDataProvider input(data, size);
    const Handle<ConnectionI> connection =
        manager->createConnection(input.PickValueInArray({"tcp", "stcp", "udp", "sudp"}), -1);
    connection->attachSender(makeHandle<Sink>());
    connection->setRequestReceiver(makeHandle<Echo>());
    const auto call = makeHandle<CountedCall>();
    connection->addCall(call, true);
    while (input.remaining_bytes() > 0)
        feed(*connection, input);

    // All work has waited until now, so that an input always takes the same course.
    events->shutdown();
    manager->close();
    events->close();
    if (call->results != 1)
        std::abort();
    return 0;
}
