// What a real network does to clients that nobody tells of it.
#include "peers/link/ClientLink.h"
#include "rtc/external/src/Client/ClientServers.h"
#include "rtc/external/src/User/User.h"
#include "rtc/src/toolbox/Setting.h"
#include "tests/rtc/Channel/link/Messages.h"
#include "tests/rtc/external/Client/media/Party.h"
#include "tests/support/Eventually.h"

using namespace std::chrono_literals;
using namespace support;
using peers::ClientLink;

namespace {

struct Mishap {
    const char* name;
    void (*begin)(ClientLink&);
    void (*end)(ClientLink&);
    std::chrono::seconds lasts{};
};

void PrintTo(const Mishap& mishap, std::ostream* out) {
    *out << mishap.name;
}

std::vector<Common::Endpoint> mediaAddresses(const peers::Cloud& cloud) {
    std::vector<Common::Endpoint> addresses;
    for (const Common::String& id : cloud.media().objectIds())
        addresses.push_back(Common::ObjectId(id).endpoints.front());
    return addresses;
}

/// Ann's link is bad, and Bob's is good.
struct BadNetwork : SessionTest {
    explicit BadNetwork(bool isForMediaOnly = false)
        : link(isForMediaOnly ? mediaAddresses(cloud) : cloud.addresses()) {
        rtc::setSetting("rtc.host_maps", link.hostMaps());
        ann = &join("ann");
        rtc::setSetting("rtc.host_maps", std::nullopt);
        bob = &join("bob");
        EXPECT_TRUE(ann->connect(*endpoints[0]) && bob->connect(*endpoints[1]));
        EXPECT_TRUE(runUntil([&] { return ann->hasPath(2) && bob->hasPath(2); }) && exchange(*ann, *bob));
        ann->setsPace = false;
    }

    void suffer(const Mishap& mishap) {
        mishap.begin(link);
        const auto end = rtc::monotonicTime() + mishap.lasts;
        EXPECT_TRUE(eventually([&] { return rtc::monotonicTime() >= end; }, [&] { clock.advance(40ms); }));
        mishap.end(link);
    }

    /// Calls the client over the connection of its login, until it answers.
    [[nodiscard]] bool cloudReachesAnn() {
        struct Calls : Common::AgentAsync {
            void cmdResult(int result, const Common::Handle<Common::IputStream>& reply,
                           const Common::Handle<Common::Shared>&) override {
                isAnswered = isAnswered || Client::ClientAgent::checkAlive_end(result, reply);
                isUnderWay = false;
            }
            std::atomic<bool> isAnswered = false, isUnderWay = false;
        };
        const auto calls = Common::makeHandle<Calls>();
        return runUntil([&] { return calls->isAnswered.load(); },
                        [&] {
                            const Client::ClientAgent client = cloud.clientAgent("ann");
                            if (client && !calls->isUnderWay.exchange(true))
                                client.checkAlive_begin(calls);
                        });
    }

    ClientLink link;
    const std::array<Common::Handle<peers::MediaEndpoint>, 2> endpoints = cloud.media().openRelay();
    Party* ann = nullptr;
    Party* bob = nullptr;
};

struct EachMishap : BadNetwork, testing::WithParamInterface<Mishap> {};

TEST_P(EachMishap, LeavesNeitherSessionNorLoginDeaf) {
    // The third and the fourth time she has the app in the background.
    for (int time = 0; time < 4; ++time) {
        if (time == 2)
            ann->client->setClientBackground(true);
        suffer(GetParam());
        const auto end = rtc::monotonicTime();
        EXPECT_TRUE(exchange(*ann, *bob));
        EXPECT_TRUE(cloudReachesAnn());
        // An idle connection ends by itself after three minutes. The clock waits for Bob, so this is no race.
        EXPECT_LT(rtc::monotonicTime() - end, 1min);
    }
    EXPECT_EQ(ann->log->results, "+");
}

constexpr auto Nothing = [](ClientLink&) {};

INSTANTIATE_TEST_SUITE_P(
    After, EachMishap,
    testing::Values(
        Mishap{"ANatGivesNewPorts", [](ClientLink& link) { link.renewPorts(); }, Nothing},
        Mishap{"ANatForgetsTcpToo", [](ClientLink& link) { link.renewPorts(/*breaksConnections=*/true); }, Nothing},
        Mishap{"AnOutage", [](ClientLink& link) { link.setCut(true); }, [](ClientLink& link) { link.setCut(false); },
               25s},
        Mishap{"UdpIsBlockedForAWhile", [](ClientLink& link) { link.setFaults({.blocksDatagrams = true}); },
               [](ClientLink& link) { link.setFaults({}); }, 25s},
        Mishap{"UdpIsBlockedForGood", [](ClientLink& link) { link.setFaults({.blocksDatagrams = true}); }, Nothing}),
    testing::PrintToStringParamName());

TEST_F(BadNetwork, TheLoginFollowsTheMediaToANewNetworkThatNobodyReports) {
    for (const peers::LinkFaults& faults : {peers::LinkFaults(), peers::LinkFaults{.blocksDatagrams = true}}) {
        link.setFaults(faults);
        ASSERT_TRUE(exchange(*ann, *bob) && cloudReachesAnn());
        link.changeAddress();
        ASSERT_TRUE(exchange(*ann, *bob));
        const auto start = rtc::monotonicTime();
        const auto isAnswered = std::make_shared<std::atomic<bool>>(false);
        rtc::User::UserAgent(ann->client->createAgent("#User"))
            .setUserProps_begin(Common::makeAsync([isAnswered](int result, const auto& reply) {
                                    *isAnswered = rtc::User::UserAgent::setUserProps_end(result, reply);
                                }),
                                {});
        EXPECT_TRUE(runUntil([&] { return isAnswered->load(); }));
        EXPECT_TRUE(cloudReachesAnn());
        EXPECT_LT(rtc::monotonicTime() - start, 20s);
    }
}

TEST_F(BadNetwork, ALoginThatHadToBeSentAgainIsNotDeaf) {
    cloud.misbehave("login1", peers::CloudFault::hold());
    const int logins = cloud.calls("login1");
    ann->client->startConnect("username:ann", "phone", "secret");
    ASSERT_TRUE(eventually([&] { return cloud.calls("login1") > logins; }));
    link.setFaults({}, {.blocksDatagrams = true});
    EXPECT_EQ(cloud.release(), 1);
    const auto start = rtc::monotonicTime();
    EXPECT_TRUE(cloudReachesAnn());
    EXPECT_LT(rtc::monotonicTime() - start, 1min);
}

TEST_F(BadNetwork, ALoginStaysWhereOnlyTheFirstDatagramsPass) {
    link.setFaults({.firstDatagrams = 5});
    const int logins = cloud.calls("login2");
    const auto end = rtc::monotonicTime() + 90s;
    EXPECT_TRUE(runUntil([&] { return rtc::monotonicTime() >= end; },
                         [&] { ann->session->sendData(Party::Datagrams, Common::Stream("x", 1)); }));
    EXPECT_EQ(cloud.calls("login2") - logins, 1);
}

struct Room final : peers::ServiceEndpoint::Listener {
    void onConnected(peers::ServiceEndpoint& endpoint) override {
        endpoint.streams().openStream(Party::Datagrams, datagrams);
    }

    const Common::Handle<StreamLog> datagrams = Common::makeHandle<StreamLog>();
};

TEST_F(BadNetwork, ARoomThatReportsThatItHearsNothingIsReachedOverTcp) {
    ann->session->close();
    const auto room = Common::makeHandle<Room>();
    const auto endpoint = cloud.media().openEndpoint(room);
    const auto session = Client::MediaSession::create(ann->client, Common::makeHandle<ResultLog>());
    ASSERT_TRUE(session->connect(endpoint->objectId(), "", {}, {}));
    const auto talk = [&] {
        session->sendData(Party::Datagrams, patterned(1, 1000));
        endpoint->streams().sendData(Party::Datagrams, patterned(2, 1000));
    };
    const auto talkFor = [&](auto span) {
        const auto end = rtc::monotonicTime() + span;
        ASSERT_TRUE(runUntil([&] { return rtc::monotonicTime() >= end; }, talk));
    };
    talkFor(10s);

    link.setFaults({.blocksDatagrams = true}, {});
    const auto start = rtc::monotonicTime();
    talkFor(1s);
    const int heard = room->datagrams->count;
    EXPECT_TRUE(runUntil([&] { return room->datagrams->count > heard; }, talk));
    EXPECT_LT(rtc::monotonicTime() - start, 10s);
}

struct BadMediaNetwork : BadNetwork {
    BadMediaNetwork() : BadNetwork(/*isForMediaOnly=*/true) {}
};

TEST_F(BadMediaNetwork, CostsNoGoodLogin) {
    link.setFaults({.blocksDatagrams = true});
    EXPECT_TRUE(runUntil([&] {
        const auto connection = endpoints[0]->leg(peers::MediaEndpoint::EndpointWay).connection();
        return connection && connection->getProtocol() == "stcp";
    }));
    runFor(5s);
    EXPECT_TRUE(exchange(*ann, *bob));
    EXPECT_EQ(cloud.calls("login2"), 0);
}

} // namespace
