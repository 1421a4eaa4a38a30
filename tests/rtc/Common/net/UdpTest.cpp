#include "rtc/src/Common/net/NetPoll.h"
#include "rtc/src/Common/net/NetUdpConnI.h"
#include "rtc/src/Common/net/NetUdpListenI.h"
#include "rtc/src/clock/Clock.h"
#include "tests/rtc/Common/base/Chained.h"
#include "tests/rtc/Common/net/NetFixture.h"

namespace Common {
namespace {

using Udp = NetTest;

TEST_F(Udp, SortsDatagramsByPeerAndCountsThem) {
    rtc::DrivenClock clock;
    const End listener = listen("udp");
    const End clients[] = {connect(listener), connect(listener)};
    Texts sent[2];
    for (int i = 0; i < 100; ++i)
        sendText(clients[i % 2].sender, sent[i % 2].emplace_back(100, static_cast<char>(i)));

    for (int i : {0, 1}) {
        const Handle<Recorder> peer = listener.heard->awaitPeer(i);
        peer->await(5000);
        EXPECT_EQ(peer->pieces(), sent[i]);
        EXPECT_TRUE(eventually([&] { return peer->connReady == 1; }));
    }
    EXPECT_EQ(driver->getSendTotalPkts(), 100);
    EXPECT_EQ(driver->getRecvTotalPkts(), 100);
    EXPECT_EQ(driver->getSendTotalBytes(), 14200);
    EXPECT_EQ(driver->getRecvTotalBytes(), 14200);

    // A rate needs time to have passed since the schedule thread took the counts.
    ASSERT_TRUE(eventually([&] { return driver->getRecvAvgPkts() > 0 && driver->getSendAvgKbps() > 0; },
                           [&] { clock.advance(std::chrono::milliseconds(1)); }));
    clock.advance(std::chrono::seconds(4));
    EXPECT_EQ(driver->getSendAvgKbps(), 0);
}

TEST_F(Udp, AReadThatFindsNothingDoesNotPauseTheSocket) {
    const rtc::DrivenClock clock; // it stands still, so a pause would never end
    const End listener = listen("udp");
    Handle<NetListener>::dynamicCast(listener.sender)->onRead();
    sendText(connect(listener).sender, "heard");
    EXPECT_TRUE(eventually([&] { return driver->getRecvTotalPkts() == 1; }));
}

TEST_F(Udp, PiecesLeaveAsOneDatagram) {
    const Descriptor bare = socket_open(SOCK_DGRAM, *net_addr_make(Loopback, 0));
    const auto sender = driver->connect("udp", "", 0, Loopback, socket_bound_addr(bare.get()).port(), {});
    const Stream datagram = chained({"head", std::string(Long, 'x'), "tail"});
    for (const char* emulatedDelay : {"0", "1"}) {
        driver->setConfig("NetEmulator.Udp.SendDelay", emulatedDelay);
        EXPECT_EQ(sender->send(datagram), datagram.size());
        std::string received(datagram.size(), 0);
        ASSERT_TRUE(eventually([&] { return recv(bare.get(), received.data(), received.size(), MSG_DONTWAIT) > 0; }));
        EXPECT_EQ(received, datagram.toString().str());
    }
    EXPECT_TRUE(isStillChained(datagram));
}

TEST_F(Udp, ARefusedPeerIsOfferedAgain) {
    const End listener = listen("udp", Recorder::Refuse);
    const End client = connect(listener);
    sendText(client.sender, "one");
    sendText(client.sender, "two");
    EXPECT_TRUE(eventually([&] { return logged("udp recvConnection failed") == 2; }));
}

TEST_F(Udp, AFullListenerTakesAStrangerOnlyWhenAPeerHasGone) {
    const End listener = listen("udp");
    const auto socket = Handle<NetUdpListenI>::dynamicCast(listener.sender);
    std::vector<Handle<NetUdpConnI>> crowd;
    for (int port = 1; crowd.size() < NetUdpListenI::MaxPeers; ++port)
        crowd.push_back(socket->createConn(*net_addr_make("127.0.0.2", port), {}));

    const End stranger = connect(listener);
    sendText(stranger.sender, "too late");
    ASSERT_TRUE(eventually([&] { return logged("udp too many peers") == 1; }));
    crowd.pop_back();
    sendText(stranger.sender, "now");
    const Handle<Recorder> peer = listener.heard->awaitPeer(0);
    peer->await(3);
    EXPECT_EQ(peer->pieces(), Texts{"now"});
}

TEST_F(Udp, OneSocketServesConnectionsAndAListener) {
    const End first = listen("udp", Recorder::Echo), second = listen("udp", Recorder::Echo);
    const End toFirst = connect(first);
    const int port = portOf(toFirst.sender);
    const End toSecond = connect(second, Loopback, port);
    EXPECT_EQ(toSecond.sender->getSocket(), toFirst.sender->getSocket());
    EXPECT_FALSE(connect(first, Loopback, port).sender);

    const Handle<NetSender> stranger = driver->connect("udp", "", 0, Loopback, port, {});
    sendText(stranger, "unheard");
    ASSERT_TRUE(eventually([&] { return driver->getRecvTotalPkts() == 1; }));
    settle();

    const End listener = listen("udp", Recorder::Keep, "", port);
    EXPECT_EQ(listener.sender->getSocket(), toFirst.sender->getSocket());
    EXPECT_FALSE(listen("udp", Recorder::Keep, "", port).sender);
    sendText(stranger, "heard");
    const Handle<Recorder> peer = listener.heard->awaitPeer(0);
    EXPECT_EQ(peer->await(5), "heard");

    listener.sender->close();
    peer->sender->close();
    toFirst.sender->close();
    EXPECT_EQ(sendText(toFirst.sender, "closed"), 0);
    sendText(toSecond.sender, "still open");
    EXPECT_EQ(toSecond.heard->await(10), "still open");
    toSecond.sender->close();
    EXPECT_EQ(listener.sender->getSocket(), 0);
}

TEST_F(Udp, AnEmptyDatagramIsIgnoredAndALongOneCut) {
    const rtc::DrivenClock noPauseWouldEnd;
    const End listener = listen("udp");
    const net_addr address = *net_addr_make(Loopback, portOf(listener.sender));
    const Descriptor bare = socket_open(SOCK_DGRAM, net_addr(AF_INET, 0));
    const std::string text(3000, 'x');

    sendto(bare.get(), text.data(), 0, 0, address.data(), address.size());
    settle();
    EXPECT_EQ(listener.heard->offered, 0);
    sendto(bare.get(), text.data(), text.size(), 0, address.data(), address.size());
    EXPECT_EQ(listener.heard->awaitPeer(0)->await(1).size(), 2048u);
}

TEST_F(Udp, ABrokenSocketTellsEachReceiverOnce) {
    const End listener = listen("udp");
    const End client = connect(listener);
    sendText(client.sender, "hello");
    const Handle<Recorder> peer = listener.heard->awaitPeer(0);
    peer->await(5);

    EXPECT_EQ(sendText(peer->sender, std::string(70000, 'x')), -1) << "too long, which harms nobody else";
    EXPECT_EQ(sendText(peer->sender, "fine"), 4);

    shutdown(listener.sender->getSocket(), SHUT_WR);
    EXPECT_EQ(sendText(peer->sender, "breaks it"), -1);
    EXPECT_EQ(sendText(peer->sender, "again"), -1);
    settle();
    EXPECT_EQ(listener.heard->connClose, 1);
    EXPECT_EQ(peer->connClose, 1);
    EXPECT_EQ(listener.sender->getSocket(), 0);
}

} // namespace
} // namespace Common
