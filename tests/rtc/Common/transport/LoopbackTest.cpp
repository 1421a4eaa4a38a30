#include "tests/rtc/Common/transport/Rig.h"
#include "tests/support/Eventually.h"

#include <thread>

namespace Common::test {
namespace {

using testing::ElementsAre;

/// Serves "obj" and sends raw data back.
class Acceptor final : public NetReceiver, public DataReceiver {
public:
    Acceptor(Handle<ConnectionManagerI> manager, String protocol)
        : _manager(std::move(manager)), _protocol(std::move(protocol)) {}

    Handle<NetReceiver> recvConnection(const Handle<NetSender>& sender) override {
        const Handle<ConnectionI> connection = _manager->createConnection(_protocol, 1000);
        if (!connection)
            return {};
        connection->addServer("obj", makeHandle<EchoServer>());
        connection->setDataReceiver(this, true);
        newest = connection;
        connection->attachSender(sender);
        return connection->getNetReceiver();
    }

    using DataReceiver::onRecvData;
    void onRecvData(const Handle<Connection>& connection, const Stream& data) override { connection->sendData(data); }

    Handle<ConnectionI> newest;

private:
    const Handle<ConnectionManagerI> _manager;
    const String _protocol;
};

struct Loopback : Rig {
    Loopback() : Rig(rtc::DrivenClock::Running) {}

    /// Returns the endpoint's text without its protocol.
    String listen(const String& protocol) {
        listener = driver->listen(protocol.substr(protocol.size() - 3), "127.0.0.1", 0,
                                  makeHandle<Acceptor>(manager, protocol));
        String host;
        int port = 0;
        listener->getLocal(host, port);
        return " -h 127.0.0.1 -p " + String(port);
    }

    Handle<NetSender> listener;
};

struct EachProtocol : Loopback, testing::WithParamInterface<const char*> {
    const String endpoint = GetParam() + listen(GetParam()) + " -z 1000";
};

TEST_P(EachProtocol, CallsOfAllSizesComeBack) {
    const Wire wire{manager->getConnection(endpoint, true), nullptr};
    Texts arguments{noise(70000), std::string(300000, 'z'), noise(66000) + std::string(100000, 'z')};
    for (size_t i = 0; i < 200; ++i)
        arguments.push_back(noise(i));
    std::vector<Handle<TestCall>> calls;
    for (const std::string& argument : arguments)
        calls.push_back(call(wire, argument));
    for (size_t i = 0; i < calls.size(); ++i) {
        ASSERT_TRUE(sweepUntil([&] { return calls[i]->results.size() > 0; }));
        ASSERT_TRUE(calls[i]->results.take() == Texts{"0:" + arguments[i]}) << i;
    }

    wire.connection->release();
    EXPECT_TRUE(sweepUntil([&] { return statistic("ConnectionManager.InConnections") == 0; }));
    EXPECT_NE(manager->getConnection(endpoint, true), wire.connection);
}

TEST_P(EachProtocol, EveryCallEndsOnceWhileConnectionsAreClosedUnderIt) {
    context->config.set("app.EventManager.MaxProcessors", "3");
    events->applyConfigs();
    std::vector<Handle<TestCall>> calls[3];
    std::vector<std::jthread> callers;
    for (auto& own : calls) {
        callers.emplace_back([&] {
            for (int i = 1; i <= 300; ++i) {
                const auto call = makeHandle<TestCall>("x");
                const Handle<ConnectionI> connection = manager->getConnection(endpoint, true);
                if (connection && connection->addCall(call, i % 2))
                    own.push_back(call);
                if (connection && i % 70 == 0)
                    connection->release();
                if (i % 100 == 50)
                    manager->closeAll();
                manager->schd();
            }
        });
    }
    callers.clear();
    manager->deactivate();
    events->shutdown();
    for (const auto& own : calls) {
        for (const Handle<TestCall>& call : own) {
            // The network's thread may still be delivering the last answer.
            ASSERT_TRUE(support::eventually([&] { return call->results.size() > 0; }));
            ASSERT_EQ(call->results.size(), 1u);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Loopback, EachProtocol, testing::Values("tcp", "stcp", "udp", "sudp"),
                         [](const auto& info) { return info.param; });

TEST_F(Loopback, RacingCallersShareOneConnection) {
    const String endpoint = "tcp" + listen("tcp");
    Handle<ConnectionI> got[6];
    std::vector<std::jthread> callers;
    for (Handle<ConnectionI>& connection : got)
        callers.emplace_back([&] { connection = manager->getConnection(endpoint, true); });
    callers.clear();
    EXPECT_THAT(got, testing::Each(got[0]));
    EXPECT_NE(manager->getConnection(endpoint, false), got[0]);
    EXPECT_EQ(statistic("ConnectionManager.OutConnections"), 2);
}

TEST_F(Loopback, AConnectionThatCouldNotBeOpenedCanBeAskedForAgain) {
    setHostLookup([](const String&, auto&) -> int { throw std::bad_alloc(); });
    for (int i = 0; i < 2; ++i)
        EXPECT_THROW(manager->getConnection("tcp -h peer.example -p 7", true), std::bad_alloc);
    setHostLookup({});
}

TEST_F(Loopback, AnOutgoingUdpConnectionComesUpWithoutACall) {
    const Handle<ConnectionI> connection = manager->getConnection("sudp" + listen("sudp"), true);
    const auto observer = makeHandle<Observer>();
    connection->setListener(observer);
    ASSERT_TRUE(sweepUntil([&] { return observer->seen.size() > 0; }));
    EXPECT_THAT(observer->seen.take(), ElementsAre("up"));
}

TEST_F(Loopback, WhereUdpDoesNotGetThroughItsTcpPartnerDoes) {
    const Wire wire{manager->getConnection("sudp" + listen("stcp") + " -pt", true), nullptr};
    const auto outgoing = call(wire, "a");
    ASSERT_TRUE(sweepUntil([&] { return statistic("ConnectionManager.InConnections") == 1; }));
    clock.advance(1s);
    ASSERT_TRUE(sweepUntil([&] { return outgoing->results.size() > 0; }));
    EXPECT_THAT(outgoing->results.take(), ElementsAre("0:a"));
    EXPECT_EQ(wire.connection->getActiveSender()->getProtocol(), "tcp");
}

struct LoopbackPair : Loopback {
    LoopbackPair() {
        EXPECT_TRUE(exchangeUntil([](PairState state) { return state.isConnected() && state.isPartnerUp(); }));
    }

    /// Somebody else may have the port of the UDP listener for TCP.
    Handle<NetSender> listenTwice() {
        Handle<NetSender> tcp;
        while (!tcp) {
            address = listen("sudp");
            String host;
            int port = 0;
            listener->getLocal(host, port);
            tcp = driver->listen("tcp", host, port, overTcp);
        }
        return tcp;
    }

    bool exchangeUntil(const std::function<bool(PairState)>& condition) {
        return sweepUntil([&] {
            clock.advance(20ms);
            connection->sendData(toStream("raw"));
            return condition(connection->state());
        });
    }

    String address;
    const Handle<Acceptor> overTcp = makeHandle<Acceptor>(manager, "stcp");
    const Handle<NetSender> tcpListener = listenTwice();
    const Handle<ConnectionI> connection = manager->getConnection("sudp" + address + " -pt", true);
};

TEST_F(LoopbackPair, RawDataMovesToTcpWhenUdpIsBlockedAndBackWhenItReturns) {
    // A partner that the peer lets go is replaced.
    overTcp->newest->release();
    ASSERT_TRUE(exchangeUntil([](PairState state) { return !state.isPartnerUp(); }));
    ASSERT_TRUE(exchangeUntil([](PairState state) { return state.isPartnerUp(); }));

    // One that is idle would be the next to carry the data, and moves with it.
    const Handle<ConnectionI> idle = manager->getConnection("sudp" + address + " -pt", false);
    idle->setDataReceiver(makeHandle<Observer>(), false);
    ASSERT_TRUE(exchangeUntil([&](PairState) { return idle->state().isConnected() && idle->state().isPartnerUp(); }));
    driver->setConfig("NetEmulator.Udp.SendLoss", "1000");
    ASSERT_TRUE(exchangeUntil([&](PairState state) { return state.isOnPartner() && idle->state().isOnPartner(); }));
    driver->setConfig("NetEmulator.Udp.SendLoss", "0");
    ASSERT_TRUE(exchangeUntil([](PairState state) { return state.isConnected(); }));
}

TEST_F(LoopbackPair, TrafficStaysOnTcpWhereUdpFailsSoonAfterEachReturn) {
    const auto end = rtc::monotonicTime() + 1min;
    ASSERT_TRUE(exchangeUntil([&](PairState state) {
        driver->setConfig("NetEmulator.Udp.SendLoss", state.isOnPartner() ? "0" : "1000");
        return rtc::monotonicTime() >= end;
    }));
    EXPECT_LT(connection->getPairSwitches(), 8u);
}

} // namespace
} // namespace Common::test
