// The input is datagrams that reach a sending client and the room server, in either mode, while a meeting goes on.
#include "tests/rtc/client/support/SimulatedMeeting.h"

#include <fuzzer/FuzzedDataProvider.h>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    FuzzedDataProvider input(data, size);
    const bool perActor = input.ConsumeBool();
    support::SimulatedMeeting meeting({.mode = perActor ? 4U : 0U});
    support::TestClient& ann = meeting.join("ann", true);
    support::TestClient& bob = meeting.join("bob", true);
    ann.SubscribeVideos("r", {{"bob", 2, 14}});
    bob.SubscribeVideos("r", {{"ann", 0, 14}, {"r", 1, 14}});
    ann.SetRoom("r", "VyxRoomScreen:ann");
    meeting.settle();

    for (int step = 0; step < 30 && input.remaining_bytes() > 0; ++step) {
        const std::string rest = input.ConsumeRandomLengthString(1500);
        const std::string datagram = std::string{0, input.ConsumeIntegralInRange<char>(0, 3)} + rest;
        if (input.ConsumeBool())
            ann.RecvData(false, "r", rtc::asBytes(datagram));
        else
            meeting.server.receiveDatagram("bob", perActor ? "ann" : "r", rtc::asBytes(datagram));
        meeting.clock.advance(std::chrono::milliseconds(input.ConsumeIntegralInRange(0, 4000)));
        meeting.run(std::chrono::milliseconds(10));
    }
    ann.GetActorStatistics("r", "bob");
    return 0;
}
