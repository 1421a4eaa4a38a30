// A session, and another party that the test plays by hand.
#include "Common/Net.h"
#include "rtc/external/src/Stun/StunConn.h"
#include "tests/rtc/Channel/link/Messages.h"
#include "tests/rtc/external/Client/media/Party.h"
#include "tests/support/Eventually.h"

#include <filesystem>
#include <gmock/gmock.h>

using Common::Handle, Common::makeHandle, Common::Stream, Common::String;
using Endpoint::P2pHost;
using namespace std::chrono_literals;
using namespace support;

namespace {

/// A port on one loopback address that answers checks and counts the data that it gets.
struct Socket {
    struct Counter final : Common::DataReceiver {
        using DataReceiver::onRecvData;
        void onRecvData(const Handle<Common::Connection>&, const Stream&) override { ++packets; }
        std::atomic<int> packets = 0;
    };

    Socket(Common::NetDriver& driver, const String& host) {
        conn->setPeerHosts({"127.0.0.1"});
        const auto socket = driver.listen("udp", host, 0, conn);
        socket->getLocal(address.host, address.port);
        conn->setListenSender(socket);
    }
    ~Socket() { conn->close(); }

    const Handle<Counter> counter = makeHandle<Counter>();
    const Handle<Stun::StunConn> conn = makeHandle<Stun::StunConn>(nullptr, counter);
    Stun::Address address;
};

struct OfferCounter final : Endpoint::P2pEndpointServer {
    bool p2pSync(const Handle<Common::ServerCall>&, const P2pHost&, P2pHost&) override {
        ++offers;
        return false;
    }
    std::atomic<int> offers = 0;
};

class P2p : public SessionTest {
protected:
    P2p() {
        Common::StrSet keys;
        Common::StrStrMap settings;
        EXPECT_TRUE(Endpoint::EndpointAgent(other).connect("", {}, {}, keys, settings));
        other->getConnection()->addServer("Client", refuser);
        ann.connect(*endpoints[0]);
        EXPECT_TRUE(eventually([&] { return refuser->offers > 0; }));
    }

    bool offer(const Stun::Address& mapped, const Stun::Address& local) {
        return Endpoint::P2pEndpointAgent(other).p2pSync({mapped.host, mapped.port, local.host, local.port}, anns);
    }

    /// As the other party puts it on path 3.
    Stream packet(const char* body) {
        Stream bytes = hex(body);
        Mpath::MpathHeader{Mpath::PacketType::Whole, 3, unsigned(++sequence), 0}.putBefore(bytes);
        return bytes;
    }
    Handle<Common::NetSender> senderAt(const char* host) const {
        return driver->connect("udp", host, 0, anns.firstHost, anns.firstPort, makeHandle<Common::NetReceiver>());
    }

    bool annsDataReaches(const Socket& socket) {
        return eventually([&] { return socket.counter->packets > 0; },
                          [&] { ann.session->sendData(Party::Datagrams, hex("AA")); });
    }

    Party& ann = join("ann");
    const std::array<Handle<peers::MediaEndpoint>, 2> endpoints = cloud.media().openRelay({.p2p = true});
    const Handle<Client::Client> bob = join("bob").client;
    const Handle<Common::ObjectAgent> other = bob->createAgent(endpoints[1]->objectId());
    const Handle<Common::NetDriver> driver = bob->getApplication()->getNetDriver();
    const Handle<OfferCounter> refuser = makeHandle<OfferCounter>();
    P2pHost anns;
    int sequence = 0;
};

TEST_F(P2p, GivesUpAfterThreeOffers) {
    ASSERT_TRUE(runUntil([&] { return refuser->offers == 3; }));
    runFor(7s);
    EXPECT_EQ(refuser->offers, 3);
    EXPECT_FALSE(ann.hasPath(3));

    ann.client->setNetworkChanged();
    EXPECT_TRUE(runUntil([&] { return refuser->offers > 3; }));
}

TEST_F(P2p, PrefersTheLocalAddressAndKeepsItForAWhile) {
    const Socket mapped(*driver, "127.0.0.2"), local(*driver, "127.0.0.3"), later(*driver, "127.0.0.2");
    ASSERT_TRUE(offer(mapped.address, local.address));
    EXPECT_EQ(anns.firstHost, "127.0.0.1");
    EXPECT_EQ(anns.firstPort, anns.secondPort);
    EXPECT_TRUE(annsDataReaches(local));
    EXPECT_THAT(ann.session->getReport().str(),
                testing::EndsWith(("\r\n  remote: 127.0.0.2:" + String(mapped.address.port) + "/" +
                                   String(local.address.port) + "\r\n")
                                      .str()));

    EXPECT_FALSE(offer(later.address, later.address));
    runFor(15s);
    EXPECT_TRUE(offer(later.address, later.address));
    EXPECT_TRUE(annsDataReaches(later));

    ann.client->setNetworkChanged();
    EXPECT_FALSE(ann.hasPath(3));
}

TEST_F(P2p, IsSetUpAnewWhenOnlyTheEndpointIsHeardAgain) {
    const Socket mapped(*driver, "127.0.0.2");
    ASSERT_TRUE(offer(mapped.address, mapped.address) && annsDataReaches(mapped));
    const auto party = senderAt("127.0.0.2");
    const int offers = refuser->offers;
    peers::MediaLeg& toEndpoint = endpoints[0]->leg(peers::MediaEndpoint::EndpointWay);
    for (const bool isHeard : {true, false}) {
        const auto lost = toEndpoint.connection();
        toEndpoint.drop();
        const auto end = rtc::monotonicTime() + 10s;
        ASSERT_TRUE(runUntil([&] { return rtc::monotonicTime() >= end; },
                             [&] {
                                 if (isHeard)
                                     party->send(packet("01 AA"));
                             }));
        EXPECT_NE(toEndpoint.connection(), lost);
        EXPECT_EQ(refuser->offers == offers, isHeard);
    }
}

TEST_F(P2p, IsEnoughForASessionThatItsServersHaveLost) {
    const Socket mapped(*driver, "127.0.0.2");
    ASSERT_TRUE(offer(mapped.address, mapped.address) && annsDataReaches(mapped));
    const auto party = senderAt("127.0.0.2");
    cloud.media().loseSessions();
    const auto end = rtc::monotonicTime() + 30s;
    ASSERT_TRUE(runUntil([&] { return rtc::monotonicTime() >= end; }, [&] { party->send(packet("01 AA")); }));
    EXPECT_EQ(ann.log->results, "+");
    EXPECT_TRUE(runUntil([&] { return ann.log->results == "+-"; }));
}

TEST_F(P2p, LooksUpNoNameThatThePartyGives) {
    std::atomic<int> lookups = 0;
    Common::setHostLookup([&](const String&, auto&) { return ++lookups; });
    const Socket local(*driver, "127.0.0.3");
    EXPECT_TRUE(offer({"slow.example", 4000}, local.address));
    EXPECT_TRUE(annsDataReaches(local));
    EXPECT_EQ(lookups, 0);
    Common::setHostLookup({});
}

TEST_F(P2p, KeepsFewSocketsHoweverManyOffersCome) {
    const auto openFiles = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {}); };
    const auto before = openFiles();
    // One that meets a reconnect of the session is refused.
    for (int port = 1; port <= 100; ++port)
        ASSERT_TRUE(eventually([&] { return offer({"127.0.0.2", port}, {"127.0.0.2", port}); }));
    EXPECT_LT(openFiles() - before, 30);

    const Socket mapped(*driver, "127.0.0.2");
    ASSERT_TRUE(offer(mapped.address, mapped.address));
    EXPECT_TRUE(annsDataReaches(mapped));
}

TEST_F(P2p, TakesDataFromAnyPortOfThePartyButFromNoStranger) {
    const Socket mapped(*driver, "127.0.0.2");
    ASSERT_TRUE(offer(mapped.address, mapped.address));
    ASSERT_TRUE(eventually([&] { return ann.hasPath(3); }));
    const auto stranger = senderAt("127.0.0.3"), party = senderAt("127.0.0.2");
    ASSERT_TRUE(eventually([&] { return ann.datagrams->count > 1; },
                           [&] {
                               stranger->send(packet("01 66"));
                               party->send(packet("01 AA"));
                           }));
    EXPECT_THAT(Stream(ann.datagrams->received).toString().str(), testing::Each('\xAA'));
}

} // namespace
