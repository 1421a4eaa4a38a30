#include "rtc/src/client/ComponentStreams.h"
#include "tests/rtc/mvc/recorded/RecordedVoice.h"

namespace {

using RoomEcho = RecordedVoice;

TEST_F(RoomEcho, IsSuppressedStronglyAtTheFirstWordsOfWhoeverComesIn) {
    vyx::ComponentStreams streams;
    takeCalls();
    ASSERT_FALSE(streams.openAudio("ann", false, {}, [](auto...) { return 0; }).failure);
    const Calls calls = takeCalls();
    const auto last = std::ranges::find_if(calls.rbegin(), calls.rend(),
                                           [](const std::string& call) { return call.starts_with("SetEcInitSupp"); });
    ASSERT_NE(last, calls.rend());
    EXPECT_EQ(*last, "SetEcInitSuppMode(2)");
}

} // namespace
