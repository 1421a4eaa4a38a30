#include "Common/NetStream.h"
#include "tests/rtc/Common/transport/Rig.h"

namespace Common::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

struct UdpWire : Rig {
    UdpWire() { wire.connection->addServer("obj", server); }

    const Wire wire = open("udp");
    const Handle<EchoServer> server = makeHandle<EchoServer>();
    /// The side of the connection that its stream sees.
    const Handle<StreamReceiver> stream = Handle<StreamReceiver>::dynamicCast(wire.connection);
};

TEST_F(UdpWire, PacketsCannotBeTakenForRawData) {
    for (const char* packet : {"\xFD!", "\xFE!", "\xFF!"})
        stream->onWirePacket(toStream(packet));
    EXPECT_THAT(wire.sender->writes.take(), ElementsAre("\xFF\xFF\xFD!", "\xFF\xFF\xFE\xFE!", "\xFF\xFF\xFE\xFF!"));
}

TEST_F(UdpWire, RawDataIsDeliveredOnTheThreadThatBringsIt) {
    wire.receive("nobody listens");
    const auto observer = makeHandle<Observer>();
    wire.connection->setDataReceiver(observer, false);
    wire.receive("\xFF\xFF\xFF\x01");
    EXPECT_THAT(observer->seen.take(), ElementsAre("\xFF\xFF\x01"));
    EXPECT_THAT(logged("no receiver"), IsEmpty());
}

TEST_F(UdpWire, APeerThatGoesOnInTheMiddleOfAPayloadIsAskedOnceToSendItsCallsAgain) {
    const std::string message = request(1, "obj", "echo", std::string(100, 'a'));
    const Stream first = toStream("\x20" + int32(message.size()) + message.substr(0, message.size() - 20));
    const Stream piece = toStream("\x03" + std::string(10, 'a'));
    stream->onRecvData(0, first);
    stream->onRecvData(0, piece);
    stream->onRecvReset();
    for (int i = 0; i < 3; ++i)
        stream->onRecvData(0, piece);
    settle();
    EXPECT_THAT(wire.sender->writes.take(), ElementsAre(testing::EndsWith("\xFF\x05")));
    EXPECT_EQ(server->served, 0);

    for (const Stream& unit : {first, piece, piece})
        stream->onRecvData(0, unit);
    settle();
    EXPECT_EQ(server->served, 1);
    EXPECT_THAT(log.take(), IsEmpty());
}

TEST_F(UdpWire, APeerThatNeverAnswersIsLostSoonerAfterASocketHasFailed) {
    const auto unanswered = call(wire);
    pass(5900ms);
    EXPECT_THAT(resultsOf(unanswered), IsEmpty());
    pass(200ms);
    ASSERT_TRUE(sweepUntil([&] { return wire.sender->closed.load(); }));
    EXPECT_THAT(resultsOf(unanswered), ElementsAre("2:agent-error:connection closed:wire:/0->peer/7"));

    const Wire second = open("udp");
    call(second);
    open("udp").connection->getNetReceiver()->onConnClose();
    pass(3100ms);
    EXPECT_TRUE(sweepUntil([&] { return second.sender->closed.load(); }));
}

TEST_F(UdpWire, AStreamThatHasClosedItselfDoesNotPassForAWorkingOne) {
    // A child is probed when its parent sends, and so keeps its stream up as an outgoing connection does.
    const Wire parent = open(), probing = open("sudp");
    parent.connection->setPairChild(probing.connection);
    parent.connection->sendData(toStream("raw"));

    // A first data packet whose message is too short to hold a seed.
    probing.receive("\xFF\xFF\x00\x07\x00\x00\x00\x00\x00\x00\xFF\x0E"s);
    EXPECT_THAT(logged("invalid stream security head"), SizeIs(1));
    pass(10ms);
    EXPECT_TRUE(probing.sender->closed);
}

/// A client and a server whose datagrams the test carries.
struct UdpPeers : Rig {
    /// Takes a call and never answers.
    struct Mute final : RequestReceiver {
        void request(const Handle<ServerCall>& call, const String&, const Stream&) override { kept = call; }
        Handle<ServerCall> kept;
    };

    UdpPeers() : Rig(rtc::DrivenClock::Running) { server.connection->setRequestReceiver(mute); }
    // The call holds its connection, which holds the receiver.
    ~UdpPeers() override { mute->kept.reset(); }

    /// As a new process at the same address does.
    void restartServer() {
        server = open("udp");
        server.connection->addServer("obj", makeHandle<EchoServer>());
    }

    void carry(const Wire& from, const Wire& to) {
        for (const std::string& datagram : from.sender->writes.take()) {
            to.receive(datagram);
            carried += datagram.size();
        }
    }

    bool carryUntil(const std::function<bool()>& condition, std::chrono::milliseconds step = 1ms) {
        return support::eventually(condition, [&] {
            clock.advance(step);
            carry(client, server);
            carry(server, client);
            manager->schd();
        });
    }

    void carryFor(std::chrono::milliseconds span) {
        const unsigned begin = getCurTicks();
        ASSERT_TRUE(carryUntil([&] { return int(getCurTicks() - begin) >= span.count(); }, 50ms));
    }

    const Wire client = open("udp");
    Wire server = open("udp");
    const Handle<Mute> mute = makeHandle<Mute>();
    size_t carried = 0;
};

TEST_F(UdpPeers, ACallReachesTheServerThatHasRestartedWhileItWasOnItsWay) {
    // A stream obeys its peer only after six seconds.
    call(client);
    carryFor(6100ms);

    const std::string argument = noise(300000);
    const auto outgoing = call(client, argument);
    ASSERT_TRUE(carryUntil([&] { return carried > 150000; }));
    restartServer();
    ASSERT_TRUE(carryUntil([&] { return outgoing->results.size() > 0; }));
    EXPECT_TRUE(outgoing->results.take() == Texts{"0:" + argument});
}

TEST_F(UdpPeers, AnAnswerThatWaitsGoesWhenEnoughIsConfirmed) {
    server.connection->addServer("obj", makeHandle<EchoServer>());
    server.connection->addServer("long", makeHandle<EchoServer>(std::string(34 << 20, 'x')));
    const auto first = makeHandle<TestCall>();
    first->callParams = {{"id", "long"}};
    client.connection->addCall(first, false);
    const auto second = call(client);
    const auto carryWithoutVisits = [&] {
        clock.advance(10ms);
        carry(client, server);
        carry(server, client);
    };
    EXPECT_TRUE(support::eventually([&] { return second->results.size() > 0; }, carryWithoutVisits));
}

TEST_F(UdpPeers, ACallReachesTheServerThatHasRestartedWhileServingIt) {
    const auto outgoing = call(client, "a");
    carryFor(1s); // in which the request is confirmed
    ASSERT_TRUE(mute->kept);
    restartServer();
    ASSERT_TRUE(carryUntil([&] { return outgoing->results.size() > 0; }, 50ms));
    EXPECT_THAT(outgoing->results.take(), ElementsAre("0:a"));
}

} // namespace
} // namespace Common::test
