// The input is what a client hears from its server, and the server from a member. Whatever it is, each event must be
// readable, and a room that is gone must leave no stream behind.
#include "rtc/src/client/base/JsonValue.h"
#include "tests/rtc/client/support/SimulatedMeeting.h"

#include <fuzzer/FuzzedDataProvider.h>

#include <cstdlib>

namespace {

/// Beginnings that are worth going on from; what is left open is closed afterwards.
constexpr const char* Beginnings[] = {
    "",
    R"({"rep":"join","ret":"t","srtp":{},"actor":{"ann":{"role":7,"state":12,"idx":1}},"room":{"mode":)",
    R"({"rep":"join","ret":"t","srtp":{},"room":{},"actor":{"ann":{"state":12,"idx":1}},"media":{"vid":{"lprof":[{)",
    R"({"rep":"leave","ret":)",
    R"({"pub":"join","actor":{)",
    R"({"pub":"actor","actor":{"ann":{)",
    R"({"pub":"leave","actor":{)",
    R"({"pub":"room","room":{)",
    R"({"pub":"chat","chat":{)",
    R"({"pub":"focus","render":{)",
    R"({"req":"actor","inverse":"t","attr":{)",
    R"({"req":"sub","vid":{"ann":{)",
    R"({"req":"room","room":{)",
    R"({"req":)",
};
constexpr const char* Words[] = {"ann",    "bob",   "r",     "role",   "state",  "idx",    "nick",
                                 "screen", "title", "slnum", "pbrs",   "fr",     "vidqg",  "hide",
                                 "kick",   "chat",  "join",  "spalev", "temlev", "actorId"};

std::string nextText(FuzzedDataProvider& input) {
    std::string text = input.PickValueInArray(Beginnings);
    for (int pieces = input.ConsumeIntegralInRange(0, 8); pieces > 0; --pieces)
        text += input.PickValueInArray(Words) + input.ConsumeRandomLengthString(24);
    std::string closers;
    for (const char c : text) {
        if (c == '{' || c == '[')
            closers.insert(0, c == '{' ? "}" : "]");
        else if (c == '}' || c == ']')
            closers.erase(0, 1);
    }
    return input.ConsumeBool() ? text : text + closers;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    FuzzedDataProvider input(data, size);
    support::SimulatedMeeting meeting;
    support::TestClient& ann = meeting.join("ann");
    meeting.join("bob");
    // From then on the server's word opens her own streams too.
    ann.SetActors("r", false, {}, "VyxActorStates:12");
    meeting.settle();
    for (int step = 0; step < 30 && input.remaining_bytes() > 0; ++step) {
        switch (input.ConsumeIntegralInRange(0, 5)) {
        case 0:
            ann.Leave("r");
            break;
        case 1:
            ann.Join("r", "", "", 7);
            break;
        case 2:
            ann.SubscribeVideos("r", {{input.PickValueInArray(Words), input.ConsumeIntegral<int8_t>(), 14}});
            meeting.run(std::chrono::milliseconds(30));
            break;
        case 3:
            meeting.server.receiveText("bob", "r", nextText(input));
            meeting.settle();
            break;
        default:
            ann.receive("r", nextText(input));
        }
    }
    for (const std::string& event : ann.takeEvents())
        if (!vyx::JsonValue::parsed(event.substr(event.find('{')))["VyxEvent"].isPrimitive())
            std::abort();
    if (!ann.hasRooms() && ann.streams.openCount() > 0)
        std::abort();
    return 0;
}
