#include "rtc/src/Common/net/NetEmulatorI.h"
#include "rtc/src/clock/Clock.h"
#include "tests/rtc/Common/net/NetFixture.h"

namespace Common {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::Pair;

class Emulator : public testing::Test {
protected:
    void set(const char* name, const char* value) { emulator.setConfig(String("NetEmulator.Udp.Send") + name, value); }

    bool send(int size = 100) {
        return emulator.sendSide().carry(size, [this, number = _sent++] { arrivals.emplace_back(number, _elapsed); });
    }

    void run(int ms) {
        while (ms-- > 0) {
            _clock.advance(1ms);
            ++_elapsed;
            emulator.schedule();
        }
    }

    NetEmulatorI emulator;
    std::vector<std::pair<int, int>> arrivals; ///< which datagram, and when

private:
    rtc::DrivenClock _clock;
    int _sent = 0;
    int _elapsed = 0;
};

TEST_F(Emulator, IsIdleUntilSomethingIsAboveZero) {
    set("BufTime", "500");
    set("Delay", "-5");
    set("Loss", "much");
    emulator.setConfig("Other", "kept");
    EXPECT_FALSE(emulator.sendSide().active());
    EXPECT_EQ(emulator.getConfig("Other"), "kept");
    EXPECT_EQ(emulator.getConfig("NetEmulator.Udp.SendJitter"), "");

    set("Jitter", "1");
    EXPECT_TRUE(emulator.sendSide().active());
    EXPECT_FALSE(emulator.recvSide().active());
    set("Jitter", "");
    EXPECT_FALSE(emulator.sendSide().active());
}

TEST_F(Emulator, DelayKeepsTheOrderAndDueTimes) {
    set("Delay", "100");
    send();
    send();
    run(10);
    set("Delay", "20");
    send();
    run(200);
    EXPECT_THAT(arrivals, ElementsAre(Pair(2, 30), Pair(0, 100), Pair(1, 100)));
}

TEST_F(Emulator, JitterSpreadsAndLossThins) {
    set("Delay", "10");
    set("Jitter", "5");
    set("Loss", "500");
    for (int i = 0; i < 4000; ++i)
        EXPECT_TRUE(send());
    run(50);
    EXPECT_NEAR(arrivals.size(), 2000, 300);
    EXPECT_EQ(arrivals.front().second, 10);
    EXPECT_EQ(arrivals.back().second, 14);
}

TEST_F(Emulator, BandwidthPacesAndItsQueueOverflows) {
    set("BwKbps", "8");
    EXPECT_TRUE(send());
    EXPECT_TRUE(send());
    EXPECT_FALSE(send());
    set("BufTime", "1000");
    send();
    send();
    send();
    run(300);
    set("BwKbps", "0");
    run(1);
    EXPECT_THAT(arrivals, ElementsAre(Pair(0, 0), Pair(1, 97), Pair(3, 195), Pair(4, 292), Pair(5, 301)));
}

using EmulatedSockets = NetTest;

TEST_F(EmulatedSockets, EachDirectionLosesAndDelays) {
    rtc::DrivenClock clock;
    for (const String side : {"NetEmulator.Udp.Send", "NetEmulator.Udp.Recv"}) {
        const End listener = listen("udp");
        const End client = connect(listener);
        sendText(client.sender, "first ");
        const Handle<Recorder> peer = listener.heard->awaitPeer(0);
        peer->await(6);

        driver->setConfig(side + "Loss", "1000");
        EXPECT_EQ(sendText(client.sender, "lost"), 4);
        settle();
        driver->setConfig(side + "Loss", "0");
        driver->setConfig(side + "Delay", "100");
        EXPECT_EQ(sendText(client.sender, "late"), 4);
        settle();
        EXPECT_EQ(peer->received, 6u);
        clock.advance(100ms);
        EXPECT_EQ(peer->await(10), "first late");

        sendText(client.sender, "still held when its socket and the driver close");
        client.sender->close();
        driver->setConfig(side + "Delay", "0");
    }
}

} // namespace
} // namespace Common
