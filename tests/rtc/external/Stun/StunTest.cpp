#include "rtc/external/src/Stun/StunConn.h"
#include "rtc/src/clock/Clock.h"
#include "tests/rtc/Channel/link/Messages.h"
#include "tests/support/Eventually.h"

#include <gmock/gmock.h>

using namespace Common;
using namespace std::chrono_literals;
using Stun::Address, Stun::StunConn;
using support::eventually, support::hex;
using testing::ElementsAre, testing::IsEmpty;

namespace {

struct Owner : Stun::StunListener, DataReceiver {
    void onConnected(const Handle<StunConn>&) override { ++connects; }
    void onMappedAddress(const Handle<StunConn>&, const String& host, int port) override {
        mapped = host + ":" + String(port);
    }
    using DataReceiver::onRecvData;
    void onRecvData(const Handle<Connection>&, const Stream& packet) override { data += packet + hex("7C"); }

    std::atomic<int> connects = 0;
    String mapped;
    Stream data; ///< 7C follows each packet
};

struct FakeSender : NetSender {
    explicit FakeSender(Address remote = {"10.1.2.3", 0x1234}, String protocol = "udp")
        : remote(std::move(remote)), protocol(std::move(protocol)) {}
    using NetSender::send;
    int send(const Stream& data) override { return sent.emplace_back(data).size(); }
    void close() override { closed = true; }
    String getProtocol() override { return protocol; }
    bool getRemote(String& host, int& port) override {
        host = remote.host;
        port = remote.port;
        return true;
    }

    Address remote;
    String protocol;
    std::vector<Stream> sent;
    bool closed = false;
};

struct End {
    explicit End(const Handle<NetSender>& sender = {}) { conn->setSender(sender); }
    ~End() { conn->close(); }
    void receive(const Stream& bytes) const { conn->recvData(bytes.bytes().data(), bytes.size()); }

    const Handle<Owner> owner = makeHandle<Owner>();
    const Handle<StunConn> conn = makeHandle<StunConn>(owner, owner);
};

const Stream Request = hex("0001 0000 2112A442 0102030405060708090A0B0C");

TEST(Stun, AnswersARequestWithThePlainAddress) {
    const auto sender = makeHandle<FakeSender>();
    const End end(sender);
    end.receive(Request);
    sender->remote.host = "0000:0000:0000:0000:0000:0000:0000:0001";
    end.receive(Request);
    EXPECT_THAT(sender->sent, ElementsAre(hex("0101 0014 2112A442 0102030405060708090A0B0C"
                                              "0020 0008 0001 1234 0A010203  000D 0004 01E13380")));
    EXPECT_EQ(end.owner->connects, 1);
    EXPECT_THAT(end.owner->data, IsEmpty());
}

TEST(Stun, RepeatsItsRequestThreeTimesOverUdpOnly) {
    rtc::DrivenClock clock;
    const auto udp = makeHandle<FakeSender>(), tcp = makeHandle<FakeSender>(Address(), "tcp");
    const End overUdp(udp), overTcp(tcp);
    overUdp.conn->startBinding();
    overTcp.conn->startBinding();
    std::vector<int> times{0};
    for (int ms = 50; ms < 10000; ms += 50) {
        clock.advance(50ms);
        overUdp.conn->tick();
        overTcp.conn->tick();
        times.resize(udp->sent.size(), ms);
    }
    EXPECT_THAT(times, ElementsAre(0, 500, 1500, 3000));
    EXPECT_THAT(udp->sent, testing::Each(Request.slice(0, 8) + udp->sent[0].slice(8, 12)));
    EXPECT_EQ(tcp->sent.size(), 1u);
}

TEST(Stun, TakesTheFirstAddressOfASuccess) {
    const std::pair<const char*, const char*> cases[] = {
        {"0001 0008 0001 0050 01020304  0020 0008 0001 0051 05060708", "1.2.3.4:80"},
        {"8022 0005 0102030405000000  0020 0008 0001 FFFF FF060708", "255.6.7.8:65535"},
        {"0020 0008 0002 0050 01020304", ""},
        {"0020 0008 0001 0050 010203", ""},
        {"8022 FFFF  0020 0008 0001 0050 01020304", ""},
        {"", ""},
    };
    for (const auto& [attributes, mapped] : cases) {
        const auto sender = makeHandle<FakeSender>();
        const End end(sender);
        end.conn->startBinding();
        end.receive(hex("0101 0000") + sender->sent.at(0).slice(4) + hex(attributes));
        EXPECT_EQ(end.owner->mapped, mapped) << attributes;
        EXPECT_THAT(end.owner->data, IsEmpty());
    }
}

TEST(Stun, IgnoresAForgedSuccess) {
    const Stream forged = *Stun::encodeBindingSuccess({}, {"6.6.6.6", 6});
    const End end(makeHandle<FakeSender>());
    end.receive(forged);
    end.conn->startBinding();
    end.receive(forged);
    EXPECT_EQ(end.owner->mapped, "");
}

TEST(Stun, PassesEverythingElseOnAsData) {
    const auto sender = makeHandle<FakeSender>();
    const End end(sender);
    const Stream cut = Request.slice(0, 19), error = hex("0111") + Request.slice(2);
    end.receive(cut);
    end.receive(error);
    EXPECT_EQ(end.owner->data, cut + hex("7C") + error + hex("7C"));
    EXPECT_EQ(end.owner->connects, 1);
    EXPECT_TRUE(end.conn->sendData(support::patterned(0, 2047)));
    EXPECT_FALSE(end.conn->sendData(support::patterned(0, 2048)));

    end.conn->close();
    EXPECT_TRUE(sender->closed);
    EXPECT_FALSE(end.conn->sendData(cut));
}

TEST(Stun, FramesDataOverTcp) {
    const auto sender = makeHandle<FakeSender>(Address(), "tcp");
    const End end(sender);
    end.conn->sendData(hex("AABB"));
    EXPECT_THAT(sender->sent, ElementsAre(hex("00000002 AABB")));
    for (const char* piece : {"0000", "0003 01", "0203 00000001 04", "00000800 00000001 05", "00000001 06"})
        end.receive(hex(piece));
    EXPECT_EQ(end.owner->data, hex("010203 7C 04 7C 06 7C"));
}

TEST(Stun, AListenerRoutesThePeersPortsAndRefusesOtherHosts) {
    const End listener, check;
    listener.conn->setPeerHosts({"10.0.0.1", "10.0.0.2"});
    listener.conn->addPeer(7, check.conn);
    const auto from = [&](const char* host, int port) {
        return listener.conn->recvConnection(makeHandle<FakeSender>(Address{host, port}));
    };
    EXPECT_FALSE(from("10.0.0.3", 7));
    EXPECT_FALSE(from("10.0.0.3", 8));
    EXPECT_EQ(from("10.0.0.2", 7), check.conn);
    EXPECT_EQ(listener.conn->getProtocol(), "");
    EXPECT_EQ(from("10.0.0.1", 8), listener.conn);
    EXPECT_EQ(listener.conn->getProtocol(), "udp");
}

TEST(Stun, TwoEndsMeetOverLoopbackWhileAStrangerStaysOut) {
    const Handle<NetDriver> driver = NetDriver::create(16);
    const End listener, caller, stranger;
    listener.conn->setPeerHosts({"127.0.0.1"});
    const Handle<NetSender> socket = driver->listen("udp", "127.0.0.1", 0, listener.conn);
    listener.conn->setListenSender(socket);
    Address listening, calling;
    ASSERT_TRUE(socket->getLocal(listening.host, listening.port));

    stranger.conn->setSender(driver->connect("udp", "127.0.0.2", 0, listening.host, listening.port, stranger.conn));
    stranger.conn->startBinding();
    EXPECT_TRUE(stranger.conn->sendData(hex("66")));

    const Handle<NetSender> sender =
        driver->connect("udp", "127.0.0.1", 0, listening.host, listening.port, caller.conn);
    ASSERT_TRUE(sender->getLocal(calling.host, calling.port));
    caller.conn->setSender(sender);
    caller.conn->startBinding();
    EXPECT_TRUE(eventually([&] { return caller.owner->mapped == "127.0.0.1:" + String(calling.port); }));

    caller.conn->sendData(hex("AA"));
    listener.conn->sendData(hex("BB"));
    EXPECT_TRUE(eventually([&] { return listener.owner->data == hex("AA7C") && caller.owner->data == hex("BB7C"); }));
    EXPECT_EQ(stranger.owner->mapped, "");
    driver->close();
}

} // namespace
