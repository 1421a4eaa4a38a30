// The flat API on a runtime that the test drives, without the media components.
#include "peers/room/RoomServer.h"
#include "rtc/media/devices/video/VideoSources.h"
#include "rtc/src/client/Vyx.h"
#include "rtc/src/client/VyxIos.h"
#include "rtc/src/client/qod/QodcPacket.h"
#include "rtc/src/notify/NotificationCenter.h"
#include "tests/rtc/dravel/FarSide.h"
#include "tests/rtc/zos/support/ZosRuntime.h"
#include "tests/support/Eventually.h"
#include "tests/support/NoThreads.h"

#include <gmock/gmock.h>

namespace {

using namespace std::literals;
using namespace testing;
using support::readFile;
using support::writeFile;

struct App : Test {
    App() {
        EXPECT_EQ(Vyx_Initialize({}, [this](bool, VyxEvent, std::string_view json) { events(std::string(json)); }), 0);
    }
    ~App() override { Vyx_Terminate(); }

    void join() {
        const VyxSendCb send = [this](std::string_view, rtc::ByteSpan data) {
            sent.emplace_back(rtc::asText(data));
            return 0;
        };
        ASSERT_EQ(Vyx_Config("user:me@host", {}, send, [](std::string_view, rtc::ByteSpan) { return 0; }), 0);
        Vyx_Join("r", "sesame", "Me", 1);
        Vyx_RecvData(true, "r", rtc::asBytes(R"({"rep":"join","ret":"t","room":{},"srtp":{},"actor":{"b":{}}})"));
        sent.clear();
    }

    rtc::DrivenClock clock;
    support::ZosRuntime runtime;
    NiceMock<MockFunction<void(std::string)>> eventSink;
    std::function<void(std::string)> events = eventSink.AsStdFunction();
    std::vector<std::string> sent;
};

TEST_F(App, ASecondStartEndsTheClientAndTheNextBeginsAnew) {
    EXPECT_EQ(Vyx_GetVersion(), "ee07786(160510)-1-0.4");
    join();
    EXPECT_EQ(Vyx_Initialize({}, {}), -1);
    EXPECT_EQ(Vyx_GetNetworkStatistics("r"), "");
    EXPECT_THAT(readFile(runtime.folder / "vyx_0.log"),
                AllOf(HasSubstr("(r,***,Me,1)"), HasSubstr("failed:already initialized"), Not(HasSubstr("sesame"))));

    std::vector<rtc::Notification> posted;
    const auto observation = rtc::NotificationCenter::shared().observe(
        VyxReplyNotification, [&](const rtc::Notification& notification) { posted.push_back(notification); });
    ASSERT_EQ(Vyx_Initialize({}, {}), 0);
    Vyx_Join("r", "", "", 1);
    EXPECT_THAT(posted, IsEmpty());
    runtime.loop().runDue();
    EXPECT_EQ(posted.at(0).userInfo["VyxReason"].asString(), "offline");
}

TEST_F(App, TheShortFormsEscapeAndClamp) {
    join();
    Vyx_SetRoomTitle("r", "a,\"b\":c");
    Vyx_SubscribeVideo("r", "x", 7, -3);
    EXPECT_THAT(sent, ElementsAre(R"({"req":"room","room":{"title":"a,\"b\":c"}})",
                                  R"({"req":"sub","vid":{"x":{"spalev":3,"temlev":0}}})"));
}

TEST_F(App, ACommandFileIsRunOnceAndStartsAStatisticsFile) {
    join();
    writeFile(runtime.folder / "me.cmd", "# comment\nVyx_Unknown\nVyx_SubscribeVideo b 1\nVyx_UnsubscribeVideo b\n"
                                         "Vyx_StartStatistics ../outside 1000 b\nVyx_StartStatistics stats 100 b\n"
                                         "Vyx_StartStatistics stats 1000 b,,\n");
    runtime.loop().runFor(clock, 12s);
    Vyx_StopStatistics("r");
    runtime.loop().runFor(clock, 10s);

    const std::string header = "#[0-9]+ [0-9:]{8} [0-9/]{10} ={50}\n";
    EXPECT_FALSE(std::filesystem::exists(runtime.folder / "me.cmd"));
    EXPECT_THAT(readFile(runtime.folder / "me.end"),
                MatchesRegex(header + "# comment\n__ffi_unknown\n__ffi_failed\n\n-1\n-1\n0\n"));
    EXPECT_THAT(sent, Contains(R"({"req":"unsub","vid":["b"]})"));
    EXPECT_THAT(readFile(runtime.folder / "stats"),
                MatchesRegex("(" + header + "Send Statistic:[^#]*AcotrId: b\nVideo Subscribe Stats:[^#]*){2}"));
}

struct UnitCollector : qivmme::VideoSourceSink {
    void onFrame(const qivmme::I420Frame&) override {}
    void onCodedUnit(rtc::ByteSpan unit, int width, int, MdlVideoCaptureEncoder& encoder) override {
        const std::lock_guard lock(mutex);
        units.emplace_back(rtc::asText(unit), encoder.flags);
        EXPECT_EQ(width, 320);
        if (units.size() == 1)
            encoder.flags |= MdlVideoCaptureEncoder::KeyFrameWanted;
    }

    std::mutex mutex;
    std::vector<std::pair<std::string, uint64_t>> units;
};

TEST_F(App, AnSvcFileLoopsAndStartsOverForAKeyFrame) {
    const std::string path = runtime.folder / "film.svc";
    const std::string header = "\x01\x40\x00\xB4\xFA"s;
    writeFile(path, header + "\x02\x91\x44\x00\x01S\x00\x02II"s + "\x01\x82\x00\x00\x01P"s + "\x01\x80\x00\x00\x09x"s);
    UnitCollector collector;
    const qivmme::VideoSourceSubscription subscription(path, collector);
    {
        const support::NoThreads exhausted;
        EXPECT_EQ(Vyx_OpenFileAsCamera(path), -1);
    }
    ASSERT_EQ(Vyx_OpenFileAsCamera(path), 0);
    EXPECT_EQ(Vyx_OpenFileAsCamera(path), -1);
    ASSERT_TRUE(support::eventually([&] {
        const std::lock_guard lock(collector.mutex);
        return collector.units.size() >= 6;
    }));
    Vyx_CloseFile(path);
    collector.units.resize(6);
    EXPECT_THAT(collector.units, ElementsAre(Pair("S", 0x106'0144'0001), Pair("II", 0x307'0144'0002), Key("S"),
                                             Key("II"), Pair("P", 0x3'0200'0001), Key("S")));

    writeFile(path, header);
    EXPECT_EQ(Vyx_OpenFileAsCamera(path), 0);
    Vyx_CloseFile(path);
    EXPECT_EQ(Vyx_OpenFileAsCamera(runtime.folder / "missing.svc"), -1);
}

TEST_F(App, WithAnAddressSignallingTakesTheBuiltInTransport) {
    const dravel::Context context = dravel::makeContext(1);
    dravel::Socket server(context, ZMQ_ROUTER);
    server.set(ZMQ_LINGER, 0);
    const std::string address = "ipc://" + runtime.folder / "server";
    server.bind(address);
    ASSERT_EQ(Vyx_Config("?me", address, {}, {}), 0);
    std::atomic<bool> refused = false;
    EXPECT_CALL(eventSink, Call(HasSubstr(R"("VyxError":-13)"))).WillOnce([&] { refused = true; });

    Vyx_Join("r", "", "Me", 1);
    std::optional<dravel::Frames> frames;
    ASSERT_TRUE(support::eventually([&] { return (frames = server.receive()).has_value(); }));
    EXPECT_THAT(*frames, ElementsAre("?me", "r", HasSubstr(R"("req":"join")"), ""));
    frames->at(2) = R"({"rep":"join","ret":"f","reason":"full"})";
    server.send(*frames);
    EXPECT_TRUE(support::eventually([&] { return refused.load(); }));
}

/// The room server behind a lobby and a hub, where the client has the id 7 and the room the id 9.
struct AppAsActor : App {
    AppAsActor() {
        server.openRoom("r", {});
        ON_CALL(eventSink, Call(StartsWith(R"({"VyxEvent":2,)"))).WillByDefault([this] { isInRoom = true; });
        ON_CALL(eventSink, Call(StartsWith(R"({"VyxEvent":3,)"))).WillByDefault([this] { isInRoom = false; });
    }
    ~AppAsActor() override { Vyx_Terminate(); }

    void admit() {
        EXPECT_THAT(lobby.next(), ElementsAre("me", "\0"s, "/"));
        lobby.send({"me", "me", published.withoutHost(), published.withoutHost()});
        lobby.send({"me", hub.address});
        hub.registration = hub.next();
        hub.send("...." + ownId + "me");
    }

    void relayRequest() {
        const dravel::Frames request = lobby.next();
        server.receiveText(request.at(0), request.at(1), request.at(2));
        for (const peers::RoomDelivery& reply : server.takeDeliveries())
            if (reply.isSignal)
                lobby.send({reply.member, reply.roomId, std::string(rtc::asText(reply.data))});
    }

    const std::string ownId = "\7\0\0\0"s;
    const std::string roomsId = "\x09\0\0\0"s;
    const dravel::Context context = dravel::makeContext(1);
    support::Listener lobby{context, ZMQ_ROUTER};
    support::Listener published{context, ZMQ_SUB};
    support::Hub hub;
    peers::RoomServer server;
    std::atomic<bool> isInRoom = false;
};

TEST_F(AppAsActor, SignallingGoesThroughTheLobbyAndMediaThroughTheHub) {
    ASSERT_EQ(Vyx_Config("me", lobby.address, {}, {}), 0);
    Vyx_Join("r", "", "Me", 7);
    admit();
    relayRequest();
    ASSERT_TRUE(support::eventually([&] { return isInRoom.load(); })) << "the join has waited for the lobby";

    runtime.loop().runFor(clock, 30ms);
    const std::string byName = "\0\0\0\0\1r"s;
    const std::string report = hub.nextThatBegins(byName).substr(byName.size());
    EXPECT_TRUE(rtc::qod::parseQodc(rtc::asBytes(report)).value().senderReport);

    // The server's report is lost until the client has asked whose id it bears.
    server.process();
    const std::string answer = roomsId + std::string(rtc::asText(server.takeDeliveries().at(0).data));
    hub.send(answer);
    EXPECT_EQ(hub.nextThatBegins(ownId), ownId + answer);
    hub.send(ownId + roomsId + "r");
    hub.send(answer);
    EXPECT_TRUE(support::eventually([] {
        return Vyx_GetNetworkStatistics("r").find("/3000\r\n") != std::string::npos;
    })) << "the upload that the server allows";
    runtime.loop().runFor(clock, 300ms);
    EXPECT_THAT(hub.nextThatBegins(roomsId), Not(IsEmpty())) << "the next report goes by the id";

    Vyx_Leave("r");
    relayRequest();
    EXPECT_TRUE(support::eventually([&] { return !isInRoom; }));
    EXPECT_THAT(server.members("r"), IsEmpty());
}

} // namespace
