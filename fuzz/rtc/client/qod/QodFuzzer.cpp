// The input is the peer and the clock of a session that is sending. Whatever it gets, what it sends must be well
// formed.
#include "rtc/src/client/qod/QodQodcImpl.h"
#include "rtc/src/clock/Clock.h"

#include <fuzzer/FuzzedDataProvider.h>

#include <cstdlib>

using namespace rtc;
using namespace rtc::qod;

namespace {

struct CheckingTransport final : QodTransport {
    int SendPacket(ByteSpan datagram) override {
        if (datagram.size() > Mtu || !(ParseQodHeader(datagram) || parseQodc(datagram)))
            std::abort();
        return 0;
    }
};

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    FuzzedDataProvider input(data, size);
    DrivenClock clock;
    CheckingTransport transport;
    QodQodcImpl session;
    session.RegisterSendTransport(&transport);
    session.SendSvcLevelRequest(1, kWADVideo, {}, false);

    while (input.remaining_bytes() > 0) {
        const Bytes datagram = input.ConsumeBytes<uint8_t>(input.ConsumeIntegralInRange(0, 1500));
        if (const auto header = ParseQodHeader(datagram))
            session.ReceiveMedia(*header);
        else
            session.ReceiveQodc(datagram);
        clock.advance(std::chrono::milliseconds(input.ConsumeIntegral<uint8_t>() * 4));
        session.BuildQODheaderAndSend(1, 0, PacketType::Audio, 0, Bytes(200));
        session.Process();
    }
    return 0;
}
