#include "rtc/src/clock/Clock.h"
#include "tests/rtc/Common/base/Chained.h"
#include "tests/rtc/Common/net/NetFixture.h"

#include <fcntl.h>
#include <sys/resource.h>

using namespace std::chrono_literals;

namespace Common {
namespace {

class Tcp : public NetTest {
protected:
    /// A connection whose peer reads only when the test does.
    End connectToBareSocket() {
        const auto heard = makeHandle<Recorder>();
        return {heard, driver->connect("tcp", "", 0, Loopback, socket_bound_addr(bare.get()).port(), heard)};
    }

    const Descriptor bare = socket_tcp_listen(*net_addr_make(Loopback, 0));
};

TEST_F(Tcp, HoldsBackForASlowPeerAndKeepsTheOrder) {
    const End client = connectToBareSocket();
    client.sender->setBufSize(16384, 0);
    ASSERT_TRUE(eventually([&] { return client.heard->connReady == 1; }));
    EXPECT_TRUE(client.sender->canSend());

    std::string sent;
    for (int i = 0; sent.size() < 4'000'000; ++i) {
        const std::string packet = std::to_string(i) + std::string(i % 3000, '.');
        ASSERT_EQ(sendText(client.sender, packet), static_cast<int>(packet.size()));
        sent += packet;
    }
    EXPECT_FALSE(client.sender->canSend());
    EXPECT_EQ(client.heard->sendReady, 0);
    const Stream perishable(String("late"));
    EXPECT_EQ(client.sender->sendPerishable(0, 0, perishable), 0);

    int error = 0;
    const Descriptor peer = socket_accept(bare.get(), error);
    fcntl(peer.get(), F_SETFL, 0);
    std::string received(sent.size(), 0);
    recv(peer.get(), received.data(), received.size(), MSG_WAITALL);
    EXPECT_TRUE(received == sent);

    settle();
    EXPECT_EQ(client.heard->sendReady, 1);
    EXPECT_TRUE(client.sender->canSend());
    EXPECT_EQ(client.sender->sendPerishable(0, 0, perishable), 4);
}

TEST_F(Tcp, NothingPerishableIsSentBehindWhatThePeerDoesNotConfirm) {
    socket_set_buffers(bare.get(), 0, 4096);
    const End client = connectToBareSocket();
    client.sender->setBufSize(200'000, 0);
    ASSERT_TRUE(eventually([&] { return client.heard->connReady == 1; }));

    rtc::DrivenClock clock;
    const Stream perishable(String("late"));
    const std::string more(100'000, '.');
    ASSERT_EQ(sendText(client.sender, more), std::ssize(more));
    EXPECT_EQ(client.sender->sendPerishable(0, 0, perishable), 4);
    clock.advance(999ms);
    EXPECT_EQ(client.sender->sendPerishable(0, 0, perishable), 4);
    clock.advance(1ms);
    EXPECT_EQ(client.sender->sendPerishable(0, 0, perishable), 0);

    int error = 0;
    const Descriptor peer = socket_accept(bare.get(), error);
    fcntl(peer.get(), F_SETFL, 0);
    std::string received(more.size() + 8, 0);
    recv(peer.get(), received.data(), received.size(), MSG_WAITALL);
    EXPECT_TRUE(received == more + "latelate");
    EXPECT_TRUE(eventually([&] { return client.sender->sendPerishable(0, 0, perishable) == 4; }));
}

TEST_F(Tcp, WritesPiecesAsTheyLieHoweverManyAndWhereverTheSocketStops) {
    const End listener = listen("tcp");
    const End client = connect(listener);
    client.sender->setBufSize(16384, 0);
    std::vector<Stream> parts;
    std::string sent;
    for (char c = 0; c < 120; ++c) {
        parts.push_back(chained({std::to_string(c), std::string(Long + c, c), "end"}));
        sent += parts.back().toString().str();
    }
    EXPECT_EQ(client.sender->sendAll(parts), std::ssize(sent));
    EXPECT_TRUE(listener.heard->awaitPeer(0)->await(sent.size()) == sent);
    EXPECT_TRUE(std::all_of(parts.begin(), parts.end(), isStillChained));
}

TEST_F(Tcp, RefusesToQueueWithoutEnd) {
    const End client = connectToBareSocket();
    client.sender->setBufSize(16384, 0);
    const Stream megabyte(String(std::string(1 << 20, 'x')));
    int taken = 0;
    while (taken < 100 && client.sender->send(megabyte) > 0)
        ++taken;
    EXPECT_EQ(taken, 65);
    EXPECT_GT(client.sender->pendingBytes(), MaxPendingBytes);
}

TEST_F(Tcp, OnlyTheOtherEndHearsOfAClose) {
    for (const bool clientCloses : {true, false}) {
        const End listener = listen("tcp");
        const End client = connect(listener);
        const Handle<Recorder> accepted = listener.heard->awaitPeer(0);
        const End server{accepted, accepted->sender};
        const End& closer = clientCloses ? client : server;
        const End& other = clientCloses ? server : client;
        settle();

        closer.sender->close();
        ASSERT_TRUE(eventually([&] { return other.heard->connClose > 0; }));
        settle();
        EXPECT_EQ(other.heard->connClose, 1);
        EXPECT_EQ(closer.heard->connClose, 0);
        for (const End& end : {closer, other}) {
            String host = "untouched";
            int port = 0;
            EXPECT_EQ(sendText(end.sender, "late"), -1);
            EXPECT_FALSE(end.sender->canSend());
            EXPECT_EQ(end.sender->getSocket(), 0);
            EXPECT_FALSE(end.sender->getLocal(host, port) || end.sender->getRemote(host, port));
            EXPECT_EQ(host, "untouched");
        }
    }
}

TEST_F(Tcp, AConnectionThatNobodyTakesIsClosed) {
    const Descriptor notListening = socket_open(SOCK_STREAM, *net_addr_make(Loopback, 0));
    const End refusing = listen("tcp", Recorder::Refuse);
    const Handle<NetSender> deaf = driver->listen("tcp", Loopback, 0, {});

    for (const int port : {socket_bound_addr(notListening.get()).port(), portOf(refusing.sender), portOf(deaf)}) {
        const auto heard = makeHandle<Recorder>();
        const Handle<NetSender> sender = driver->connect("tcp", "", 0, Loopback, port, heard);
        EXPECT_TRUE(eventually([&] { return heard->connClose == 1; }));
    }
    EXPECT_EQ(logged("tcp recvConnection failed"), 1);
}

TEST_F(Tcp, AListenerOutOfDescriptorsPausesAndRecovers) {
    const End listener = listen("tcp");
    const net_addr address = *net_addr_make(Loopback, portOf(listener.sender));
    const Descriptor client = socket_open(SOCK_STREAM, net_addr(AF_INET, 0));
    settle();

    rlimit usual{};
    getrlimit(RLIMIT_NOFILE, &usual);
    const rlimit none{0, usual.rlim_max};
    rtc::DrivenClock clock;
    setrlimit(RLIMIT_NOFILE, &none);
    ::connect(client.get(), address.data(), address.size());
    EXPECT_TRUE(eventually([&] { return logged("socket_accept accept error:") > 0; }));
    setrlimit(RLIMIT_NOFILE, &usual);

    settle();
    EXPECT_EQ(listener.heard->offered, 0);
    clock.advance(std::chrono::milliseconds(100));
    EXPECT_TRUE(eventually([&] { return listener.heard->offered == 1; }));
    EXPECT_EQ(logged("socket_accept accept error:"), 1);
}

} // namespace
} // namespace Common
