#include "Common/Exception.h"
#include "tests/rtc/Common/net/NetFixture.h"
#include "tests/support/ExpectedExceptions.h"

#include <thread>

namespace Common {
namespace {

using Driver = NetTest;

class Protocol : public NetTest, public testing::WithParamInterface<const char*> {
protected:
    void expectEcho(const char* host, const char* written) {
        const End listener = listen(GetParam(), Recorder::Echo, host);
        const End client = connect(listener, host);
        EXPECT_EQ(sendText(client.sender, "sent at once"), 12);
        EXPECT_EQ(client.heard->await(12), "sent at once");

        String peerHost;
        int peerPort = 0;
        EXPECT_TRUE(listener.heard->awaitPeer(0)->sender->getRemote(peerHost, peerPort));
        EXPECT_EQ(peerHost, written);
        EXPECT_EQ(peerPort, portOf(client.sender));
        EXPECT_FALSE(listener.sender->getRemote(peerHost, peerPort));
        EXPECT_EQ(sendText(listener.sender, "to nobody"), -1);
    }
};
INSTANTIATE_TEST_SUITE_P(Net, Protocol, testing::Values("tcp", "udp"), [](const auto& info) { return info.param; });

/// Listens, and does one thing to each new peer before it takes it.
class Meddler : public Recorder {
public:
    using Deed = std::function<void(const Handle<NetSender>&)>;
    explicit Meddler(Deed deed) : _deed(std::move(deed)) {}

    Handle<NetReceiver> recvConnection(const Handle<NetSender>& peerSender) override {
        _deed(peerSender);
        return Recorder::recvConnection(peerSender);
    }

private:
    const Deed _deed;
};

TEST_P(Protocol, EchoesOverIpv4) {
    expectEcho(Loopback, Loopback);
}

TEST_P(Protocol, EchoesOverIpv6) {
    const Descriptor probe(socket(AF_INET6, SOCK_DGRAM, 0));
    const net_addr loopback = *net_addr_make("::1", 0);
    if (bind(probe.get(), loopback.data(), loopback.size()) != 0)
        GTEST_SKIP() << "no ::1 here";
    expectEcho("::1", "0000:0000:0000:0000:0000:0000:0000:0001");
}

TEST_P(Protocol, AForeignAddressFallsBackToAllOfTheMachines) {
    const End listener = listen(GetParam(), Recorder::Echo, "192.0.2.77");
    const End client = connect(listener);
    sendText(client.sender, "found");
    EXPECT_EQ(client.heard->await(5), "found");
}

TEST_P(Protocol, APortIsTakenUntilItsListenerCloses) {
    const End listener = listen(GetParam());
    const int port = portOf(listener.sender);
    const Handle<NetDriver> other = NetDriver::create(32);
    EXPECT_FALSE(other->listen(GetParam(), Loopback, port, {}));
    EXPECT_EQ(logged("socket_open bind error:98, local:127.0.0.1:" + std::to_string(port)), 1);
    listener.sender->close();
    EXPECT_TRUE(other->listen(GetParam(), Loopback, port, {}));
}

TEST_P(Protocol, APeerClosedWhileItIsAcceptedIsToldSo) {
    const auto meddler = makeHandle<Meddler>([](const Handle<NetSender>& peer) { peer->close(); });
    const End listener{meddler, driver->listen(GetParam(), Loopback, 0, meddler)};
    const End client = connect(listener);
    sendText(client.sender, "hello");
    const Handle<Recorder> peer = meddler->awaitPeer(0);
    EXPECT_TRUE(eventually([&] { return peer->connClose == 1; }));
    EXPECT_EQ(peer->received, 0u);
}

TEST_P(Protocol, AReceiverThatThrowsStopsNobody) {
    const support::ExpectedExceptions expected;
    const auto meddler = makeHandle<Meddler>([](const Handle<NetSender>&) { throw Exception("oops"); });
    const End listener{meddler, driver->listen(GetParam(), Loopback, 0, meddler)};
    const End client = connect(listener);
    sendText(client.sender, "hello");
    EXPECT_TRUE(eventually([&] { return logged("receiver exception:oops") == 1; }));
    settle();
}

TEST_P(Protocol, AReceiverMayDropTheDriver) {
    Handle<NetDriver> doomed = NetDriver::create(32);
    const auto meddler = makeHandle<Meddler>([&](const Handle<NetSender>&) { doomed.reset(); });
    const End listener{meddler, doomed->listen(GetParam(), Loopback, 0, meddler)};
    const End client = connect(listener);
    sendText(client.sender, "hello");
    meddler->awaitPeer(0);
    EXPECT_TRUE(eventually([&] { return listener.sender->getSocket() == 0; }));
}

TEST_P(Protocol, SocketsAndTheDriverCloseUnderTraffic) {
    const End listener = listen(GetParam(), Recorder::Echo);
    const int port = portOf(listener.sender);
    Handle<NetSender> current;
    std::atomic<int> rounds = 0;
    std::atomic<bool> done = false;

    const auto replace = [&] {
        for (; !done; ++rounds) {
            const Handle<NetSender> previous = current;
            current = driver->connect(GetParam(), "", 0, Loopback, port, makeHandle<Recorder>());
            if (previous && rounds % 2)
                previous->close();
        }
    };
    const auto send = [&] {
        for (; !done; std::this_thread::yield())
            if (const Handle<NetSender> sender = current)
                sendText(sender, "busy");
    };
    std::thread threads[] = {std::thread(replace), std::thread(send), std::thread(send)};
    EXPECT_TRUE(eventually([&] { return rounds > 200 && listener.heard->offered > 10; }));
    driver->close();
    done = true;
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_TRUE(!current || current->getSocket() == 0);
}

TEST_P(Protocol, AClosedDriverTellsNobodyAndOpensNothing) {
    const End listener = listen(GetParam(), Recorder::Echo);
    const End client = connect(listener);
    sendText(client.sender, "hello");
    client.heard->await(5);
    const int port = portOf(listener.sender);

    driver->close();
    EXPECT_EQ(sendText(client.sender, "late"), -1);
    EXPECT_EQ(listener.sender->getSocket(), 0);
    EXPECT_EQ(client.heard->connClose + listener.heard->connClose, 0);
    EXPECT_FALSE(listen(GetParam()).sender);
    EXPECT_FALSE(driver->connect(GetParam(), "", 0, Loopback, port, {}));
}

TEST_F(Driver, RefusesWhatItCannotOpen) {
    EXPECT_FALSE(listen("sctp").sender);
    EXPECT_FALSE(listen("tcp", Recorder::Keep, "not an address").sender);
    EXPECT_FALSE(driver->connect("sctp", "", 0, Loopback, 1, {}));
    EXPECT_FALSE(driver->connect("udp", "not an address", 0, Loopback, 1, {}));
}

TEST_F(Driver, KeepsToItsNumberOfSockets) {
    driver = NetDriver::create(2);
    const End first = listen("udp");
    End second = listen("tcp");
    EXPECT_FALSE(listen("udp").sender);
    EXPECT_EQ(logged("net_udp_open net_ctrl error:"), 1);
    second.sender.reset();
    EXPECT_TRUE(listen("udp").sender);
}

TEST_F(Driver, HostMapsRedirectConnections) {
    const auto destinationOf = [&](const char* host) {
        String remote;
        int port = 0;
        driver->connect("udp", "", 0, host, 9, {})->getRemote(remote, port);
        return remote;
    };
    const String maps = "10.0.0.1:127.0.0.9;nonsense;; 10.0.0.1 : 127.0.0.2 ;10.0.0.2: ";
    driver->setConfig("Network.HostMaps", maps);
    EXPECT_EQ(driver->getConfig("Network.HostMaps"), maps);
    EXPECT_EQ(destinationOf("10.0.0.1"), "127.0.0.2");
    EXPECT_EQ(destinationOf("10.0.0.2"), "10.0.0.2");
    driver->setConfig("Network.HostMaps", "");
    EXPECT_EQ(destinationOf("10.0.0.1"), "10.0.0.1");
}

} // namespace
} // namespace Common
