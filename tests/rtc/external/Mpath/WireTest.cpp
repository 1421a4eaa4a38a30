// One selector, and the bytes that it sends and takes.
#include "Common/Time.h"
#include "rtc/src/clock/Clock.h"
#include "tests/rtc/Channel/link/Messages.h"
#include "tests/rtc/external/Mpath/SelectorEnd.h"

#include <gmock/gmock.h>
#include <numeric>

using namespace Common;
using namespace Mpath;
using namespace std::chrono_literals;
using support::hex, support::patterned, support::SelectorEnd;
using testing::IsEmpty;

namespace {

Stream packet(PacketType type, unsigned sequence, Stream body, int path = 0, unsigned timeMs = 0) {
    MpathHeader{type, path, sequence, timeMs}.putBefore(body);
    return body;
}

TEST(Header, IsOneBigEndianWord) {
    Stream bytes = packet(PacketType::SecondHalf, 0x4000 + 0x1234, hex("AA"), 1, 65536 + 1003);
    EXPECT_EQ(bytes, hex("948D00FA AA"));
    EXPECT_EQ(MpathHeader::takeFrom(bytes), (MpathHeader{PacketType::SecondHalf, 1, 0x1234, 1000}));
    EXPECT_EQ(bytes, hex("AA"));
    EXPECT_FALSE(MpathHeader::takeFrom(bytes));
}

TEST(Report, ListsEachFieldForAllPaths) {
    Report report;
    report.paths[1] = {true, 0xABCD, 7, 50, 300};
    report.paths[3] = {true, 1, 2, 0, -1};
    const Stream bytes = hex("00010001  0000 ABCD 0000 0001  0000 0007 0000 0002  FFFF 0032 FFFF 0000"
                             "FFFF 012C FFFF FFFF");
    EXPECT_EQ(report.encode(), bytes);
    EXPECT_EQ(Report::decode(bytes + hex("99"))->paths, report.paths);
    EXPECT_FALSE(Report::decode(bytes.slice(1)));
}

TEST(Sending, SplitsWhatDoesNotFitOnePacket) {
    const std::pair<int, std::vector<int>> cases[] = {
        {0, {}}, {1, {6}}, {1227, {1232}}, {1228, {619, 618}}, {1229, {619, 619}}, {2918, {1464, 1463}}, {2919, {}}};
    for (const auto& [size, packetSizes] : cases) {
        SCOPED_TRACE(size);
        SelectorEnd sender({0}), receiver({0});
        const Stream data = patterned(1, size);
        EXPECT_EQ(sender->send(9, data), !packetSizes.empty());
        std::vector<int> sizes;
        for (const Stream& sent : sender.sent) {
            sizes.push_back(sent.size());
            receiver.receive(sent);
        }
        EXPECT_EQ(sizes, packetSizes);
        EXPECT_EQ(sender.statistic("Path0.SendBytes"), String(std::accumulate(sizes.begin(), sizes.end(), 0)));
        EXPECT_EQ(receiver.inbox, sizes.empty() ? std::vector<Stream>() : std::vector{hex("09") + data});
    }
}

TEST(Sending, TakesTheHighestPathUntilThereAreReports) {
    rtc::DrivenClock clock;
    SelectorEnd end({});
    EXPECT_FALSE(end->send(1, hex("AA")));
    end->addPath(0, "udp");
    end->addPath(3, "udp");
    EXPECT_FALSE(end->addPath(4, "udp"));
    clock.advance(2500ms);
    end->send(1, hex("AABB"));
    end->removePath(3);
    end->send(1, hex("AABBCC"));
    EXPECT_EQ(MpathHeader::takeFrom(end.sent.at(0))->path, 3);
    EXPECT_EQ(MpathHeader::takeFrom(end.sent.at(1))->path, 0);

    String p2pBytes, serverBytes;
    EXPECT_TRUE(end->getConfig("Mpath.P2pBytes", p2pBytes) && end->getConfig("Mpath.ServerBytes", serverBytes));
    EXPECT_EQ(p2pBytes + "/" + serverBytes, "3/4");
    end.statistic("RecordedStatus");
    EXPECT_EQ(end.statistic("RecordedStatus"),
              "Time,Path,Send0,Loss0,Delay0,Send1,Loss1,Delay1,Send2,Loss2,Delay2,Send3,Loss3,Delay3\n"
              "0,-1,,,,,,,,,,,,\n2,3,,,,,,,,,,,,\n0,0,,,,,,,,,,,,\n0,-1,,,,,,,,,,,,\n");
    end->close();
    EXPECT_FALSE(end->send(1, hex("AA")));
}

TEST(Receiving, JoinsHalvesAndDropsDuplicates) {
    struct Case {
        const char* name;
        std::vector<Stream> packets;
        std::vector<Stream> delivered;
    };
    const Stream first = hex("07 AA"), second = hex("BB"), both = hex("07 AA BB");
    const Case cases[] = {
        {"duplicate", {packet(PacketType::Whole, 5, first), packet(PacketType::Whole, 5, first)}, {first}},
        {"second half first",
         {packet(PacketType::SecondHalf, 6, second), packet(PacketType::FirstHalf, 5, first)},
         {both}},
        {"across the wrap",
         {packet(PacketType::FirstHalf, 16383, first), packet(PacketType::SecondHalf, 0, second)},
         {both}},
        {"two first halves", {packet(PacketType::FirstHalf, 6, first), packet(PacketType::FirstHalf, 5, first)}, {}},
        {"a jump forgets",
         {packet(PacketType::Whole, 5, first), packet(PacketType::Whole, 3005, both),
          packet(PacketType::Whole, 5, first)},
         {first, both, first}},
        {"a half leaves the window",
         {packet(PacketType::FirstHalf, 31, first), packet(PacketType::Whole, 1060, both),
          packet(PacketType::SecondHalf, 32, second)},
         {both}},
        {"no such path", {packet(PacketType::Whole, 5, first, 2)}, {}},
        {"no body", {packet(PacketType::Whole, 5, {})}, {}},
    };
    for (const Case& each : cases) {
        SelectorEnd end({0});
        for (const Stream& bytes : each.packets)
            end.receive(bytes);
        EXPECT_EQ(end.inbox, each.delivered) << each.name;
    }
}

TEST(Receiving, ReportsLossAndDelayThenSilence) {
    rtc::DrivenClock clock;
    SelectorEnd end({0, 1}, /*readSwap=*/false, /*writeSwap=*/true);
    end.receive(packet(PacketType::Whole, 16382, hex("01 AA"), 1, 65532));
    clock.advance(48ms);
    end.receive(packet(PacketType::Whole, 1, hex("01 AA"), 1, 4)); // 40 ms late, and two are missing
    const auto reportAfter = [&](auto span) {
        clock.advance(span);
        end.sent.clear();
        end.driver.schedule();
        return end.sent.empty() ? Stream() : end.sent.back().slice(MpathHeader::Size);
    };
    EXPECT_THAT(reportAfter(451ms), IsEmpty());
    EXPECT_EQ(reportAfter(501ms), hex("00000100 0000 0000 03E4 0000  0000 0000 0014 0000  FFFF FFFF 0032 FFFF"
                                      "FFFF FFFF FFFF FFFF"));
    EXPECT_EQ(end.sent.size(), 2u);
    // Without traffic the interval has grown.
    EXPECT_THAT(reportAfter(1299ms), IsEmpty());
    EXPECT_EQ(reportAfter(4s), Report().encode());
}

TEST(Reports, BecomeDelaysScoresAndTexts) {
    rtc::DrivenClock clock;
    SelectorEnd end({0, 2}, /*readSwap=*/true, /*writeSwap=*/true);
    const auto now = std::uint16_t(getCurTicks());
    Report report;
    report.paths[0] = {true, std::uint16_t(now - 180), 10, 3, -1};
    report.paths[1] = {true, std::uint16_t(now - 105), 20, 0, -1}; // our path 2
    report.paths[3] = {true, now, 0, 0, -1};                       // we have no such path
    end.receive(packet(PacketType::Report, 1, report.encode()));
    end.receive(packet(PacketType::Report, 2, report.encode().slice(1)));
    EXPECT_THAT(end.inbox, IsEmpty());

    clock.advance(1001ms);
    end.receive(packet(PacketType::Whole, 1, hex("01 AA"), 2));
    end->send(1, hex("AA"));
    EXPECT_TRUE(end->setConfig("Mpath.FreezeSwitch", "true"));
    // The base delay is a tenth of 105 ms.
    EXPECT_EQ(end->getStatusText(), "[CHL0] udp\r\nScore: 60\r\nSend delay/loss: 95/3\r\nRecv delay/loss: -1/-1\r\n\r\n"
                                    "[CHL2] udp\r\nScore: 82 (100 percent)(freeze)\r\nSend delay/loss: 30/0\r\n"
                                    "Recv delay/loss: -1/-1(data)\r\n\r\n");
    EXPECT_THAT(end.statistic("RecordedStatus").str(), testing::HasSubstr("\n0,2,,3,95,,,,,,30,,,\n"));
    for (const char* name : {"Path1.Score", "Path4.Score", "Path0.Mute", "Path0", "SecondPath", "P2pBytes"})
        EXPECT_EQ(end.statistic(name), "none") << name;

    // One without a valid path says nothing of the base delay.
    end.receive(packet(PacketType::Report, 3, Report().encode()));
    EXPECT_EQ(end.statistic("Path2.SendDelay"), "-1");
    report.paths[1].clock = report.paths[0].clock = std::uint16_t(getCurTicks() - 100);
    end.receive(packet(PacketType::Report, 4, report.encode()));
    EXPECT_EQ(end.statistic("Path2.SendDelay"), "39");
}

} // namespace
