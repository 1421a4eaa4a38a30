// Connecting, reconnecting and closing.
#include "rtc/external/src/Client/media/PathFactors.h"
#include "rtc/external/src/Content/Content.h"
#include "tests/rtc/Channel/link/Messages.h"
#include "tests/rtc/external/Client/media/Party.h"
#include "tests/support/Eventually.h"

#include <thread>

using Common::Handle, Common::makeHandle, Common::String, Common::StrSet, Common::StrStrMap;
using peers::MediaEndpoint;
using namespace std::chrono_literals;
using namespace support;

namespace {

using Connecting = SessionTest;

struct RefusesOnce final : Endpoint::EndpointServer {
    bool connect(const Handle<Common::ServerCall>&, const String& param, const StrSet& set, const StrStrMap& map,
                 StrSet&, StrStrMap& settings) override {
        seen = param + *set.begin() + map.at("key");
        settings["out.p2p"] = "true";
        if (++calls == 1)
            throw Common::Exception("room-full");
        return true;
    }

    String seen;
    std::atomic<int> calls = 0;
};

TEST_F(Connecting, ARefusalHoldsUntilTheNetworkChanges) {
    Party& ann = join("ann");
    const auto endpoint = makeHandle<RefusesOnce>();
    const auto adapter = cloud.application().createAdapter("Test", true);
    ASSERT_TRUE(adapter->addServer("Test", endpoint, false) && adapter->activate(0));
    EXPECT_TRUE(ann.session->connect(adapter->getObjectIdText(String("Test"), {}), "a", {"b"}, {{"key", "c"}}));
    ASSERT_TRUE(runUntil([&] { return !ann.log->results.empty(); }));
    runFor(1s);
    EXPECT_EQ(ann.log->results, "-");
    EXPECT_EQ(ann.log->reason, "room-full");
    EXPECT_EQ(endpoint->seen, "abc");

    ann.client->setNetworkChanged();
    EXPECT_TRUE(runUntil([&] { return ann.log->results == "-+" && ann.hasPath(0); }));
    EXPECT_FALSE(ann.hasPath(1) || ann.hasPath(2));
}

TEST_F(Connecting, AnInvalidIdFailsAtOnceAndIsReported) {
    Party& ann = join("ann");
    EXPECT_FALSE(ann.session->connect("", "", {}, {}));
    EXPECT_FALSE(ann.session->connect("id:no such protocol", "", {}, {}));
    EXPECT_FALSE(ann.connect(*cloud.media().openRelay()[0]));
    EXPECT_TRUE(eventually([&] { return ann.log->results == "-"; }));
}

TEST_F(Connecting, LostConnectionsComeBackUnnoticed) {
    Party &ann = join("ann"), &bob = join("bob");
    const auto endpoints = cloud.media().openRelay();
    ASSERT_TRUE(ann.connect(*endpoints[0]) && bob.connect(*endpoints[1]));
    ASSERT_TRUE(runUntil([&] { return ann.hasPath(2) && bob.hasPath(2); }));
    peers::MediaLeg &toEndpoint = endpoints[0]->leg(MediaEndpoint::EndpointWay),
                    &toContent = endpoints[0]->leg(MediaEndpoint::ContentWay);

    const std::function<void()> mishaps[] = {[&] { toEndpoint.drop(), toContent.drop(); },
                                             [&] { ann.client->setNetworkChanged(); }};
    for (const auto& mishap : mishaps) {
        const auto oldEndpoint = toEndpoint.connection(), oldContent = toContent.connection();
        mishap();
        const auto isNew = [](const auto& now, const auto& old) { return now && now != old; };
        ASSERT_TRUE(runUntil([&] {
            return isNew(toEndpoint.connection(), oldEndpoint) && isNew(toContent.connection(), oldContent) &&
                   ann.hasPath(0) && ann.hasPath(2);
        }));
        EXPECT_TRUE(exchange(ann, bob));
    }
    EXPECT_EQ(ann.log->results, "+");
}

TEST_F(Connecting, ACallThatANetworkChangeOvertakesIsFollowedByAReconnect) {
    struct Slow final : Endpoint::EndpointServer {
        void connect_begin(const Handle<Common::ServerCall>& call, const String&, const StrSet&,
                           const StrStrMap&) override {
            if (++connects == 1)
                held = call;
            else
                connect_end(call, true, {}, {});
        }
        bool reconnect(const Handle<Common::ServerCall>&) override { return ++reconnects > 0; }

        Handle<Common::ServerCall> held;
        std::atomic<int> connects = 0, reconnects = 0;
    };
    Party& ann = join("ann");
    const auto endpoint = makeHandle<Slow>();
    const auto adapter = cloud.application().createAdapter("Test", true);
    ASSERT_TRUE(adapter->addServer("Test", endpoint, false) && adapter->activate(0));
    ann.session->connect(adapter->getObjectIdText(String("Test"), {}), "", {}, {});
    ASSERT_TRUE(eventually([&] { return bool(endpoint->held); }));

    ann.client->setNetworkChanged();
    const Handle<Common::ServerCall> call = std::move(endpoint->held);
    Slow::connect_end(call, true, {}, {});
    ASSERT_TRUE(runUntil([&] { return ann.hasPath(0); }));
    EXPECT_EQ(ann.log->results, "+");
    EXPECT_GT(endpoint->reconnects, 0);
}

struct Tied final : Endpoint::EndpointServer {
    bool connect(const Handle<Common::ServerCall>& call, const String&, const StrSet&, const StrStrMap&, StrSet&,
                 StrStrMap&) override {
        connection = call->getConnection();
        return true;
    }
    Handle<Common::Connection> connection;
};

TEST_F(Connecting, TheServerIsTiedToTheConnectionThatBroughtTheAnswer) {
    Party& ann = join("ann");
    const auto endpoint = makeHandle<Tied>();
    const auto adapter = cloud.application().createAdapter("Test", true);
    ASSERT_TRUE(adapter->addServer("Test", endpoint, false) && adapter->activate(0));
    // The call arrives over UDP, but its answer doesn't, so it is sent again over TCP.
    cloud.application().getNetDriver()->setConfig("NetEmulator.Udp.SendLoss", "1000");
    ann.session->connect(adapter->getObjectIdText(String("Test"), {}), "", {}, {});
    ASSERT_TRUE(eventually([&] { return bool(endpoint->connection); }));
    EXPECT_EQ(endpoint->connection->getProtocol(), "sudp");
    ASSERT_TRUE(eventually([&] { return ann.hasPath(0); }, [&] { clock.advance(20ms); }));
    EXPECT_EQ(endpoint->connection->getProtocol(), "stcp");
}

TEST_F(Connecting, ASilentEndpointThatHasForgottenTheSessionIsReported) {
    Party& ann = join("ann");
    const auto endpoint = makeHandle<Tied>();
    const auto adapter = cloud.application().createAdapter("Test", true);
    ASSERT_TRUE(adapter->addServer("Test", endpoint, false) && adapter->activate(0));
    ann.session->connect(adapter->getObjectIdText(String("Test"), {}), "", {}, {});
    ASSERT_TRUE(runUntil([&] { return ann.hasPath(0); }));
    EXPECT_TRUE(endpoint->connection->sendData(patterned(0, 100)));
    adapter->removeServer("Test");
    EXPECT_TRUE(runUntil([&] { return ann.log->results == "+-"; }));
    EXPECT_EQ(ann.log->reason, "server-error:object not found");
}

TEST_F(Connecting, TheContentServiceWantsTheEndpointsKey) {
    Party& ann = join("ann");
    const auto endpoint = cloud.media().openRelay()[0];
    StrSet keys;
    StrStrMap settings;
    ASSERT_TRUE(
        Endpoint::EndpointAgent(ann.client->createAgent(endpoint->objectId())).connect("", {}, {}, keys, settings));
    const Content::ContentDirectAgent content(ann.client->createAgent(settings["out.directContent"]));
    EXPECT_FALSE(content.reconnect(endpoint->objectId()));
    EXPECT_FALSE(content.connect(endpoint->objectId(), {"guess"}));
    EXPECT_TRUE(content.connect(endpoint->objectId(), keys));
}

TEST_F(Connecting, CloseReleasesTheEndpointWithTheBytesSent) {
    Party& ann = join("ann");
    const auto endpoint = cloud.media().openRelay()[0];
    ann.connect(*endpoint);
    ASSERT_TRUE(eventually([&] { return ann.hasPath(2); }));
    const auto connection = endpoint->leg(MediaEndpoint::EndpointWay).connection();
    EXPECT_TRUE(ann.session->sendData(5, patterned(0, 99)));
    ann.session->close();

    ASSERT_TRUE(eventually([&] { return connection->isReleased(); }));
    ASSERT_TRUE(endpoint->releasedWith());
    EXPECT_EQ(endpoint->releasedWith()->serverBytes, 100);
    EXPECT_EQ(endpoint->releasedWith()->p2pBytes, 0);

    String value;
    EXPECT_FALSE(ann.session->sendData(5, patterned(0, 99)) || ann.session->openStream(2, ann.datagrams) ||
                 ann.session->getStatistic("EndpointHost", value) || ann.session->getConfig("Mpath.P2pBytes", value));
    EXPECT_EQ(ann.session->getReport(), "");
}

TEST_F(Connecting, AListenerMayCloseTheSession) {
    Party& ann = join("ann");
    const auto endpoint = cloud.media().openRelay()[0];
    ann.log->closesOnResult = ann.session;
    ann.connect(*endpoint);
    EXPECT_TRUE(eventually([&] { return endpoint->releasedWith() && ann.log->results == "+"; }));
}

// What this proves shows under the sanitizers.
TEST_F(Connecting, SessionsAndClientsEndWithTrafficUnderWay) {
    Party &ann = join("ann"), &bob = join("bob");
    const auto endpoints = cloud.media().openRelay({.p2p = true});
    const auto files = makeHandle<StreamLog>();
    files->file = patterned(0, 4 << 20);
    std::vector<std::jthread> senders;
    for (Party* party : {&ann, &bob}) {
        party->connect(*endpoints[party == &bob]);
        party->session->openFileStream(0, 0, files);
        party->session->openRealStream(7, 0, 0, files);
        senders.emplace_back([party](std::stop_token stop) {
            while (!stop.stop_requested()) {
                party->session->sendData(Party::Datagrams, patterned(0, 2000));
                party->session->sendRealData(7, patterned(0, 100));
                party->session->getReport();
                std::this_thread::sleep_for(200us);
            }
        });
    }
    ASSERT_TRUE(runUntil([&] { return ann.datagrams->count > 20 && bob.datagrams->count > 20 && files->count > 0; }));

    ann.session->closeFileStream(0);
    ann.session->close();
    EXPECT_TRUE(bob.client->logout());
    bob.client->close();
    EXPECT_EQ(bob.session->getReport(), "");
    EXPECT_FALSE(Client::MediaSession::create(bob.client, {}));
    EXPECT_TRUE(eventually([&] { return endpoints[0]->isClosed(); }));
}

TEST(PathFactors, FallBackToOne) {
    const std::pair<const char*, std::array<double, 4>> cases[] = {
        {"2", {2, 1, 1, 1}}, {"0.5,x, 3 ,4,9", {0.5, 1, 3, 4}}, {",,2x,0", {1, 1, 1, 0}}, {"", {1, 1, 1, 1}}};
    for (const auto& [text, factors] : cases)
        EXPECT_EQ(Client::parsePathFactors(text), factors) << text;
}

} // namespace
