// The parts of a call that need no running stack.

#include "rtc/sessions/rse/call/CallSessions.h"
#include "rtc/sessions/rse/call/DataPacket.h"
#include "rtc/sessions/rse/call/ReleaseReason.h"
#include "rtc/sessions/rse/call/RseFileMgr.h"
#include "rtc/sessions/rse/call/VideoMonitor.h"
#include "rtc/src/clock/Clock.h"
#include "rtc/src/util/Files.h"
#include "tests/rtc/mtc/calls/StreamPackets.h"
#include "tests/support/TempDir.h"

#include <gmock/gmock.h>

using namespace rtc;
using namespace rtc::rse;
using namespace std::literals;
using namespace support;
using testing::ElementsAre, testing::IsEmpty;

namespace {

Bytes resized(Bytes packet, int change) {
    packet.resize(packet.size() + change);
    return packet;
}

TEST(ReleaseReason, IsThePeersOrElseTheServers) {
    const std::pair<Common::StrStrMap, ReleaseReason> cases[] = {
        {{}, {1000}},
        {{{"RseEx.Reason", "1211"}, {"RseEx.Description", "oops"}, {"reason", "Timeout"}}, {1212, "oops"}},
        {{{"RseEx.Reason", "busy"}}, {1000}},
        {{{"reason", "Timeout:after 60:00"}}, {1100, "after 60:00"}},
        {{{"reason", "RPC allocEndpoint() Failed twice"}}, {1500}},
        {{{"reason", "Other:Timeout"}}, {1211, "Timeout"}},
    };
    for (const auto& [props, reason] : cases)
        EXPECT_EQ(ReleaseReason::of(props), reason) << reason.status;
}

TEST(CallSessions, EndedOnesAreForgottenAfterThreeMinutesOldestFirst) {
    DrivenClock clock;
    CallSessions sessions;
    CallSession& first = sessions.create(1);
    sessions.create(2).state = CallState::Terminated;
    clock.advance(1s);
    sessions.create(3).state = CallState::Terminated;
    clock.advance(179s);

    EXPECT_EQ(sessions.create(4).id, 0x1000003);
    EXPECT_TRUE(sessions.find(0x1000001));
    first.state = CallState::Terminated;
    sessions.create(5);
    EXPECT_FALSE(sessions.find(0x1000000) || sessions.find(0x1000001));
    EXPECT_TRUE(sessions.find(0x1000002));
}

TEST(DataPacket, IsTakenOnlyWhenItIsExact) {
    const Bytes good = dataPacket("pen\0"sv, "red\0"sv);
    EXPECT_EQ(DataPacket::decode(good), (DataPacket{"pen", "red"}));
    EXPECT_EQ(DataPacket::decode(dataPacket("a\0"sv, "")), DataPacket{"a"});
    for (const Bytes& bad : {Bytes(7), Bytes(8), resized(good, 1), resized(good, -1), dataPacket("a\0"sv, "", 2),
                             dataPacket("", "x\0"sv), dataPacket("pen", "red\0"sv), dataPacket("pen\0"sv, "red")})
        EXPECT_FALSE(DataPacket::decode(bad)) << testing::PrintToString(bad);
}

struct FileStream : testing::Test {
    const DrivenClock clock;
    const TempDir folder;
    std::vector<std::string> paths;
    Lumarc::RseFileMgr files{folder.path(), [this](const Lumarc::RseFile& file) { paths.push_back(file.path()); }};
};

TEST_F(FileStream, FilesOfOneSecondStayApartAndInTheFolder) {
    for (const Bytes& packet : {fileHeader("../../a\0"sv, "\0"sv, 10), fileChunk("0123"), fileChunk("456789"),
                                fileHeader("/tmp/b\0"sv, "\0"sv, 2), fileChunk("xy")})
        EXPECT_TRUE(files.Receive(packet));
    ASSERT_EQ(paths.size(), 2);
    EXPECT_EQ(readFile(paths[0]), "0123456789");
    EXPECT_EQ(readFile(paths[1]), "xy");
    EXPECT_EQ(Zos_DirRead(folder.path()).size(), 2);
}

TEST_F(FileStream, ABadPacketLeavesTheFileAndABadChunkEndsIt) {
    const Bytes header = fileHeader("a\0"sv, "u\0"sv, 4);
    EXPECT_FALSE(files.Receive(fileChunk("early")));
    EXPECT_TRUE(files.Receive(header));
    for (const Bytes& bad :
         {Bytes(), Bytes(1), resized(header, 4), resized(header, -5), resized(fileChunk("abc"), -1),
          fileHeader("a", "u\0"sv, 4), fileHeader("a\0"sv, "", 4), fileHeader("a\0b\0"sv, "u\0"sv, 4)})
        EXPECT_FALSE(files.Receive(bad)) << testing::PrintToString(bad);
    EXPECT_TRUE(files.Receive(fileChunk("abc")));
    EXPECT_FALSE(files.Receive(fileChunk("de")));
    EXPECT_FALSE(files.Receive(fileChunk("d")));
    EXPECT_THAT(paths, IsEmpty());
}

struct Monitor : testing::Test {
    /// What it has sent and told since the last look.
    std::vector<std::string> after(int seconds, VideoMonitor::Readings readings = {}) {
        while (seconds-- > 0)
            monitor.tick(readings);
        return std::exchange(output, {});
    }

    std::vector<std::string> output;
    VideoMonitor monitor{
        {[this](int subtype, uint32_t value) { output.push_back(std::to_string(subtype) + (value ? ":1" : ":0")); },
         [this](uint32_t status) { output.push_back(status == MTC_CALL_VIDEO_POOR ? "poor" : "normal"); },
         [this](bool send) { output.push_back(send ? "send" : "stop"); }}};
};

TEST_F(Monitor, APictureThatStopsIsPoorUntilFramesComeAgain) {
    EXPECT_THAT(after(5), IsEmpty());
    EXPECT_THAT(after(1), ElementsAre("18:0", "poor"));
    monitor.receive(VideoMonitor::AdviceAck, 1);
    EXPECT_THAT(after(2), ElementsAre("18:0", "18:0"));
    monitor.receive(VideoMonitor::AdviceAck, 0);
    monitor.receive(VideoMonitor::ReceiveState, MTC_CALL_VIDEO_NORMAL);
    EXPECT_THAT(after(5, {.voiceReceiveQuality = 4}), ElementsAre("17:1"));
    EXPECT_THAT(after(1, {.voiceReceiveQuality = 4}), ElementsAre("18:1"));
    monitor.receive(VideoMonitor::AdviceAck, 1);
    EXPECT_THAT(after(3, {.renderFrameRate = 3}), IsEmpty());
    EXPECT_THAT(after(9, {.renderFrameRate = 3}), ElementsAre("normal"));
}

TEST_F(Monitor, ThePeersAdviceToStopHoldsUntilTheVoiceIsGood) {
    const VideoMonitor::Readings good{.renderFrameRate = 15, .voiceSendQuality = 5};
    after(20, good);
    monitor.receive(VideoMonitor::Advice, 0);
    monitor.receive(VideoMonitor::Advice, 0);
    EXPECT_THAT(after(9, good), ElementsAre("19:0", "stop", "19:0"));
    EXPECT_THAT(after(1, good), ElementsAre("send"));
    EXPECT_FALSE(monitor.receive(20, 0));
}

} // namespace
