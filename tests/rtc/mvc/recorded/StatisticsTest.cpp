#include "tests/rtc/mvc/recorded/RecordedVoice.h"

namespace {

using namespace std::chrono_literals;
using support::valueInRow;
using testing::ElementsAre;
namespace row = rtc::mvc::row;

class Statistics : public RecordedVoice {
protected:
    Statistics() {
        Mvc_SetSendPayload(id, 116);
        Mvc_SetSend(id, true);
        Mvc_SetRecv(id, true);
    }

    /// Two seconds with 100 packets of 60 bytes out, and 90 of them in.
    void talk() {
        engine->counters.packetsSent += 100;
        engine->counters.bytesSent += 6000;
        engine->counters.packetsReceived += 90;
        engine->counters.bytesReceived += 5400;
        engine->receivedReport.cumulativeLost += 10;
        engine->receivedReport.extendedHighestSequence += 100;
        pass(2s);
    }

    MvcEvnt quality(MvcDirection direction, uint32_t rating) const { return {MVC_EVNT_QUALITY, id, rating, direction}; }

    const MVC_STREAM_ID id = open();
};

TEST_F(Statistics, TheTextsAndTheReportShowWhatTheEngineCounted) {
    engine->sentReport = {.cumulativeLost = 4, .lossPercent = 5, .jitterMs = 30, .rttMs = 300};
    engine->receivedReport = {.lossPercent = 10, .jitterMs = 60, .rttMs = 500};
    engine->refused = {"GetSystemOutputMute"};
    Mvc_SetPlay(id, true);
    Mvc_SetRmtAddr(id, "192.168.100.200", 4000);
    Mvc_FecEnable(id, true);
    for (int sample = 0; sample < 3; ++sample)
        talk();

    // clang-format off
    const std::string_view rows[] = {
        "Sent Statistics:", "  Packets:        300", "  Lost:           4", "  Lost Ratio:     5",
        "  Jitter:         30", "  Bitrate:        40.0", "      FEC:        12.0",
        "Received Statistics:", "  Packets:        270", "  Lost:           30", "  Lost Ratio:     10",
        "  Jitter:         60", "  Bitrate:        36.0",
        "General statistics:", "  RTT:            300", "  Netw Status:    Bad",
        "Configuration:", "  Mic:", "    Channel Mute: off", "    System Mute:  N/A",
        "  Spk:", "    Channel Mute: off", "    System Mute:  N/A",
        "  Local IP:", "  Local Port:", "  Remote IP:      192.168.100.200", "  Remote Port:    4000", "  RTCP Mux:",
        "  SRTP:           off", "  Codec:          opus", "  Payload:        116", "  Bitrate:        24000",
        "  Pkt Len:        20", "  Nack:           on", "  FEC/RED:        on",
        "  AEC:            on", "    Mode:         OS", "  AGC:            on", "    Mode:         Fixed",
        "    Target:       -3", "  Rx AGC:         off", "    Mode:         Fixed", "    Target:       -3",
        "  VAD:            off", "    Mode:         Normal", "  ANR:            off", "    Mode:         Low",
        "  ARS:            off", "    BR Min:", "    BR Max:"};
    // clang-format on
    std::string expected;
    for (const std::string_view line : rows)
        expected += std::string(line) + std::string(34 - line.size(), ' ') + "\r\n";
    EXPECT_EQ(Mvc_GetStatistics(id).value(), expected);
    EXPECT_EQ(Mvc_GetConfigStats(id).value(), expected.substr(expected.find("  Codec:")));
    EXPECT_EQ(Mvc_GetRecvStats(id), "  Packets:        270             \r\n  BitRate:        36.0            \r\n");
    EXPECT_TRUE(runtime.logged("STATS END"));

    MvcSessionReport report;
    Mvc_GetSessionReport(id, report);
    EXPECT_EQ(report, (MvcSessionReport{"opus", "192.168.100.200:4000", 40, 20, 100, 500, 60, 2, 36, 40}));
}

TEST_F(Statistics, ARatingIsAnnouncedWhenItChanges) {
    using enum MvcDirection;
    talk();
    talk();
    EXPECT_EQ(valueInRow(Mvc_GetStatistics(id), row::SentLost), "N/A");
    EXPECT_FALSE(runtime.logged("STATS BEGIN"));
    talk();
    pass(2s);
    EXPECT_EQ(valueInRow(Mvc_GetStatistics(id), row::NetworkStatus), "Very Bad");
    talk();
    EXPECT_THAT(events, ElementsAre(quality(Send, 0), quality(Receive, 5), quality(Send, 5), quality(Receive, 1),
                                    quality(Receive, 5)));
}

TEST_F(Statistics, WithoutVideoTheAdaptiveSendRateIsAnnounced) {
    Mvc_ArsEnable(id, true);
    talk();
    events.clear();
    stream(id).protection.NotifyVideoStatus(false);
    talk();
    Mvc_FecEnable(id, true);
    talk();
    std::erase_if(events, [](const MvcEvnt& event) { return event.id == MVC_EVNT_QUALITY; });
    EXPECT_THAT(events, ElementsAre(MvcEvnt{MVC_EVNT_SEND_RATE, id, 40}, MvcEvnt{MVC_EVNT_SEND_RATE, id, 64}));
}

TEST_F(Statistics, AListenerMayCloseTheStreamThatItHearsOf) {
    Mvc_EvntSetCallback([](const MvcEvnt& event) { Mvc_Close(event.streamId); });
    talk();
    talk();
    EXPECT_EQ(Mvc_GetStatistics(id), std::nullopt);
}

} // namespace
