// Data between two clients, and between a client and a service.
#include "Common/Net.h"
#include "rtc/external/src/Client/FileCursor.h"
#include "rtc/external/src/User/User.h"
#include "tests/rtc/Channel/link/Messages.h"
#include "tests/rtc/external/Client/media/Party.h"

#include <gmock/gmock.h>
#include <netinet/in.h>
#include <regex>
#include <sys/socket.h>

using Common::Handle, Common::makeHandle, Common::Stream, Common::String;
using peers::MediaEndpoint;
using testing::ContainsRegex;
using namespace std::chrono_literals;
using namespace support;

namespace {

class TwoClients : public SessionTest {
protected:
    void connect(const peers::MediaOptions& options) {
        endpoints = cloud.media().openRelay(options);
        ann.connect(*endpoints[0]);
        bob.connect(*endpoints[1]);
        EXPECT_TRUE(runUntil([&] { return ann.log->results == "+" && bob.log->results == "+"; }));
    }

    /// Keeps sending until Ann's traffic has settled on that path.
    bool annSettlesOn(int path) {
        return runUntil([&] { return ann.statistic("FirstPath") == path; },
                        [&] {
                            ann.session->sendData(Party::Datagrams, patterned(0, 1000));
                            bob.session->sendData(Party::Datagrams, patterned(0, 1000));
                        });
    }

    Party& ann = join("ann");
    Party& bob = join("bob");
    std::array<Handle<MediaEndpoint>, 2> endpoints;
};

struct Route {
    const char* name;
    bool directContent, p2p;
    int sendPath, recvPath;
};

void PrintTo(const Route& route, std::ostream* out) {
    *out << route.name;
}

struct EveryPath : TwoClients, testing::WithParamInterface<Route> {};

TEST_P(EveryPath, CarriesDatagrams) {
    const Route& route = GetParam();
    String factors;
    for (int path = 0; path < 4; ++path)
        factors += path == route.sendPath ? "1," : "0,";
    connect({route.directContent, route.p2p, factors});
    ASSERT_TRUE(annSettlesOn(route.sendPath));

    const auto arrived = [&] { return bob.statistic("Path" + String(route.recvPath) + ".RecvBytes"); };
    const long long before = arrived();
    EXPECT_TRUE(exchange(ann, bob));
    EXPECT_GT(arrived(), before + 2500);
    EXPECT_EQ(ann.hasPath(1), route.p2p);
    EXPECT_EQ(ann.hasPath(2), route.directContent);
}

INSTANTIATE_TEST_SUITE_P(Session, EveryPath,
                         testing::Values(Route{"Endpoint", false, false, 0, 0}, Route{"Content", true, false, 2, 2},
                                         Route{"ToPeersContent", true, true, 1, 2},
                                         Route{"FromOwnContent", true, true, 2, 1}, Route{"P2p", true, true, 3, 3}),
                         testing::PrintToStringParamName());

TEST_F(TwoClients, TcpStepsInWhereUdpIsBlocked) {
    ann.client->getApplication()->getNetDriver()->setConfig("NetEmulator.Udp.SendLoss", "1000");
    connect({.p2p = true});
    ASSERT_TRUE(runUntil([&] { return ann.hasPath(2) && bob.hasPath(2); }));
    EXPECT_TRUE(exchange(ann, bob));
    EXPECT_FALSE(ann.hasPath(3));
}

TEST_F(TwoClients, DatagramsGoOnWhenBlockedUdpComesBack) {
    const auto network = ann.client->getApplication()->getNetDriver();
    network->setConfig("NetEmulator.Udp.SendLoss", "1000");
    connect({});
    ASSERT_TRUE(exchange(ann, bob));
    network->setConfig("NetEmulator.Udp.SendLoss", "0");
    runFor(std::chrono::seconds(30));
    EXPECT_TRUE(exchange(ann, bob));
}

TEST(FileCursor, PassesEachByteOnce) {
    Client::FileCursor cursor;
    String passed;
    for (const auto& [pos, text] : {std::pair(0, "abc"), {3, "de"}, {1, "bc"}, {3, "defg"}, {7, "h"}})
        passed += cursor.takeNew(pos, Stream(text, int(strlen(text)))).toString();
    EXPECT_EQ(passed, "abcdefgh");
}

TEST_F(TwoClients, FileStreamsPullAndPushInOrder) {
    connect({});
    const auto annsFile = makeHandle<StreamLog>(), bobsFile = makeHandle<StreamLog>();
    annsFile->file = patterned(1, 100'000);
    EXPECT_FALSE(ann.session->openFileStream(Party::Datagrams, 0, annsFile));
    EXPECT_FALSE(ann.session->sendFileData(Party::Datagrams, "x", 1));
    EXPECT_EQ(ann.session->getFileSendPos(Party::Datagrams), -1);
    EXPECT_TRUE(ann.session->isFileTimeout(Party::Datagrams));

    ann.session->closeStream(Party::Datagrams);
    bob.session->closeStream(Party::Datagrams);
    ASSERT_TRUE(ann.session->openFileStream(1, 500, annsFile) && bob.session->openFileStream(1, 0, bobsFile));
    EXPECT_TRUE(bob.session->sendFileData(1, "hello", 5));
    ASSERT_TRUE(runUntil([&] { return ann.session->getFileSendPos(1) == 100'000 && annsFile->count > 0; }));
    EXPECT_TRUE(runUntil([&] { return bob.session->getFileRecvPos(1) == 100'000; }));
    EXPECT_EQ(bobsFile->received, annsFile->file.slice(500));
    EXPECT_EQ(bobsFile->startPos, 500);
    EXPECT_EQ(annsFile->received, Stream("hello", 5));
    EXPECT_FALSE(ann.session->isFileTimeout(1));
    EXPECT_THAT(ann.session->getReport().str(),
                ContainsRegex("^Server1: 127[.0-9]+\r\nServer2: 127[.0-9]+\r\n\r\n\\[CHL0\\] udp\r\n.*\r\n\r\n"
                              "File media:\r\n   Send all\\(kbps\\) : [0-9]+\r\n.*\\(%\\)   : [0-9]+\r\n\r\n$"));
}

TEST_F(TwoClients, AFileListenerMayWaitForACall) {
    struct Caller final : Client::FileListener {
        explicit Caller(rtc::User::UserAgent user) : user(std::move(user)) {}
        void onSendData(long long, Stream&) override {}
        void onRecvData(long long, const Stream&) override { answered = user.setUserProps({}); }

        const rtc::User::UserAgent user;
        std::atomic<bool> answered = false;
    };
    connect({});
    const auto caller = makeHandle<Caller>(bob.client->createAgent("#User"));
    ASSERT_TRUE(bob.session->openFileStream(0, 0, caller) &&
                ann.session->openFileStream(0, 0, makeHandle<StreamLog>()));
    ann.session->sendFileData(0, "join", 4);
    EXPECT_TRUE(runUntil([&] { return caller->answered.load(); }));
}

TEST_F(TwoClients, RealTimeStreamsStartAtTheirRate) {
    connect({});
    const auto annsEnd = makeHandle<StreamLog>(), bobsEnd = makeHandle<StreamLog>();
    EXPECT_FALSE(ann.session->sendRealData(7, "x", 1));
    ASSERT_TRUE(ann.session->openRealStream(7, 100, 2000, annsEnd) && bob.session->openRealStream(7, 0, 0, bobsEnd));
    ASSERT_TRUE(runUntil([&] { return annsEnd->startKbps > 0; }));
    EXPECT_LE(annsEnd->startKbps, 100);
    EXPECT_TRUE(runUntil([&] { return bobsEnd->last == patterned(1, 200); },
                         [&] { ann.session->sendRealData(7, patterned(1, 200)); }));

    String smooth;
    EXPECT_TRUE(ann.session->getConfig("Mpath.SmoothSwitch", smooth) && smooth == "1");
    EXPECT_THAT(ann.session->getReport().str(), ContainsRegex("Real media:\r\n    Send want\\(kbps\\): [0-9]+\r\n"));
}

struct BadPath : TwoClients, testing::WithParamInterface<int> {};

TEST_P(BadPath, IsLeftAndTheFileArrivesWhole) {
    connect({.pathFactors = "0.7,1,1"});
    ASSERT_TRUE(annSettlesOn(2));
    const auto annsFile = makeHandle<StreamLog>(), bobsFile = makeHandle<StreamLog>();
    ann.session->openFileStream(0, 0, annsFile);
    bob.session->openFileStream(0, 0, bobsFile);
    const Stream file = patterned(1, 60'000);
    ann.session->sendFileData(0, file.slice(0, 30'000));
    ASSERT_TRUE(runUntil([&] { return bobsFile->count > 0; }));

    peers::MediaLeg& leg = endpoints[0]->leg(MediaEndpoint::ContentWay);
    GetParam() < 0 ? leg.setDead(true) : leg.setDelay(GetParam());
    ann.session->sendFileData(0, file.slice(30'000));
    ASSERT_TRUE(annSettlesOn(0));
    EXPECT_TRUE(exchange(ann, bob));
    EXPECT_TRUE(runUntil([&] { return bobsFile->received.size() >= file.size(); }));
    EXPECT_EQ(bobsFile->received, file);
    EXPECT_EQ(ann.log->results, "+");
}

INSTANTIATE_TEST_SUITE_P(Session, BadPath, testing::Values(-1, 1500),
                         [](const auto& delay) { return delay.param < 0 ? "Dead" : "Slow"; });

/// Ties the party's peer-to-peer socket to a stranger, so that it hears nothing from the other party any more.
void deafenP2pSocket(const Party& party) {
    const std::string report = party.session->getReport().str();
    const std::regex ownPort("local: .*/([0-9]+)");
    for (std::sregex_iterator tried(report.begin(), report.end(), ownPort), end; tried != end; ++tried) {
        const auto sharing = party.client->getApplication()->getNetDriver()->connect(
            "udp", "", std::stoi((*tried)[1]), "127.0.0.9", 9, makeHandle<Common::NetReceiver>());
        sockaddr_in stranger{AF_INET, htons(9), {htonl(INADDR_LOOPBACK)}, {}};
        ASSERT_EQ(::connect(sharing->getSocket(), reinterpret_cast<sockaddr*>(&stranger), sizeof stranger), 0);
    }
}

struct SilentPath : TwoClients, testing::WithParamInterface<int> {};

TEST_P(SilentPath, IsLeftForTheEndpoint) {
    const int path = GetParam();
    String factors = "0.7";
    for (int other = 1; other < 4; ++other)
        factors += other == path ? ",1" : ",0";
    connect({.p2p = true, .pathFactors = factors});
    ASSERT_TRUE(annSettlesOn(path));
    ASSERT_TRUE(exchange(ann, bob));

    if (path == 3)
        deafenP2pSocket(bob);
    else
        endpoints[path == 1 ? 1 : 0]->leg(MediaEndpoint::ContentWay).setDead(true);
    ASSERT_TRUE(annSettlesOn(0));
    EXPECT_TRUE(exchange(ann, bob));
    EXPECT_TRUE(ann.hasPath(path));
}

INSTANTIATE_TEST_SUITE_P(Session, SilentPath, testing::Values(1, 2, 3));

struct Room final : peers::ServiceEndpoint::Listener {
    bool admits(const String& param) override { return param == "ticket"; }
    void onConnected(peers::ServiceEndpoint& endpoint) override {
        endpoint.streams().openFileStream(0, 0, signalling);
        endpoint.streams().sendFileData(0, Stream("welcome", 7));
    }
    void onClosed(peers::ServiceEndpoint&) override { closed = true; }

    const Handle<StreamLog> signalling = makeHandle<StreamLog>();
    std::atomic<bool> closed = false;
};

TEST_F(TwoClients, AServiceCanBeTheOtherEnd) {
    const auto room = makeHandle<Room>();
    const auto endpoint = cloud.media().openEndpoint(room, {.pathFactors = "0,0,1"});
    bob.session->connect(endpoint->objectId(), "forged", {}, {});
    ann.session->connect(endpoint->objectId(), "ticket", {}, {});
    ASSERT_TRUE(runUntil([&] { return ann.log->results == "+" && bob.log->results == "-"; }));

    const auto signalling = makeHandle<StreamLog>();
    ann.session->openFileStream(0, 0, signalling);
    ann.session->sendFileData(0, "join", 4);
    EXPECT_TRUE(runUntil([&] {
        return signalling->received == Stream("welcome", 7) && room->signalling->received == Stream("join", 4);
    }));
    EXPECT_TRUE(annSettlesOn(2));
    EXPECT_TRUE(runUntil([&] { return ann.datagrams->count > 0; },
                         [&] { endpoint->streams().sendData(Party::Datagrams, patterned(0, 10)); }));
    ann.session->close();
    EXPECT_TRUE(runUntil([&] { return room->closed.load(); }));
}

} // namespace
