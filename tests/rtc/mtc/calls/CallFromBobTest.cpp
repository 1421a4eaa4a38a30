// Bob, in a process of his own, calls the test's stack.

#include "peers/cloud/calls/CallServer.h"
#include "peers/member/process/MemberProcess.h"
#include "rtc/mtc/api/Environment.h"
#include "rtc/sessions/names/MtcCallNames.h"
#include "rtc/sessions/profiles/Msp.h"
#include "rtc/src/util/Files.h"
#include "rtc/src/xml/XmlElement.h"
#include "tests/rtc/mtc/support/RunningStack.h"
#include "tests/rtc/util/LoopbackServer.h"

using namespace rtc;
using namespace std::chrono_literals;

namespace {

struct CallFromBob : support::RunningStack {
    CallFromBob() {
        http.Post("/call_stat", [this](const httplib::Request& request, httplib::Response& response) {
            const std::lock_guard lock(mutex);
            posted.push_back(request.body);
            response.status = posted.size() == 1 ? 500 : 200;
        });
        logIn("ann");
        Msp_SetService(MspService::Statistics, {"127.0.0.1", uint16_t(serving.port())});
        bob.run("login bob secret");
        bob.await(MtcLoginOkNotification);
    }

    /// Only the date moves on, so that no connection notices.
    long long talk(std::chrono::seconds length, bool withVideo) {
        const long long id = server->place("bob", "ann", {.video = withVideo});
        server->connect(id);
        await(MtcCallTalkingNotification);
        clock.setWallTime(wallTime() + length);
        server->hangUp(id);
        await(MtcCallTermedNotification);
        return id;
    }

    void logInAgain() {
        logOut();
        logIn("ann");
    }

    std::vector<std::string> awaitPosts(size_t count) {
        const auto all = [&] {
            const std::lock_guard lock(mutex);
            return posted;
        };
        EXPECT_TRUE(runUntil([&] { return all().size() >= count; }));
        return all();
    }

    size_t waitingReports() const { return Zos_DirRead(profilesFolder() + "/upload").size(); }

    const peers::CallServer server{cloud};
    std::mutex mutex;
    std::vector<std::string> posted;
    httplib::Server http;
    const support::LoopbackServer serving{http};
    peers::MemberProcess bob{
        {"bob", folder / "bob", cloud.serverAddress().str(), {}, {{"member.width", "320"}, {"member.height", "240"}}}};
};

std::string textAt(const XmlElement& root, std::initializer_list<const char*> path) {
    const XmlElement* element = &root;
    for (const char* name : path)
        element = element ? element->child(name) : nullptr;
    return element ? element->text : "missing";
}

TEST_F(CallFromBob, HisMonitorAdvisesUsToStopAPictureThatNeverComes) {
    server->connect(server->place("bob", "ann"));
    EXPECT_EQ(await(MtcCallVideoSendAdviceChangedNotification).userInfo[MtcCallSendAdviceKey], false);
    EXPECT_EQ(bob.await(MtcCallVideoReceiveStatusChangedNotification)[MtcCallVideoStatusKey],
              uint32_t(MTC_CALL_VIDEO_POOR));
}

TEST_F(CallFromBob, EndsForHimWhenOurStackStops) {
    server->connect(server->place("bob", "ann", {.video = false}));
    await(MtcCallTalkingNotification);
    restart();
    EXPECT_EQ(bob.await(MtcCallTermedNotification)[MtcCallStatusCodeKey], int(MTC_CALL_NORMAL));
}

TEST_F(CallFromBob, MinutesAreCountedAndReportsArePostedUntilTheyAreTaken) {
    // The date is set back here, so this call is too short however long it really takes.
    talk(-1h, /*withVideo=*/false);
    EXPECT_EQ(waitingReports(), 0);
    const long long id = talk(61s, /*withVideo=*/true);
    talk(10s, /*withVideo=*/false);
    EXPECT_EQ(mtc::environment().provisions.videoCallLength, 120);
    EXPECT_EQ(mtc::environment().provisions.voiceCallLength, 60);

    logInAgain();
    awaitPosts(1);
    EXPECT_EQ(waitingReports(), 2);
    logInAgain();
    const std::vector<std::string> posts = awaitPosts(3);
    EXPECT_TRUE(runUntil([&] { return waitingReports() == 0; }));
    ASSERT_EQ(posts.size(), 3);
    EXPECT_EQ(posts[0], posts[1]);

    const XmlElement report = XmlElement::parse(posts[1]).value();
    EXPECT_EQ(textAt(report, {"APPKEY"}), peers::Cloud::AppKey);
    const std::string log = support::readFile(folder / "mtc/log/mtc.log");
    EXPECT_THAT(log, testing::HasSubstr("<APPKEY>***</APPKEY>"));
    EXPECT_THAT(log, testing::Not(testing::HasSubstr(peers::Cloud::AppKey)));
    EXPECT_EQ(textAt(report, {"SESSION", "CALL-ID"}), std::to_string(id));
    EXPECT_EQ(textAt(report, {"SESSION", "CALLER-URI"}), "bob");
    EXPECT_EQ(textAt(report, {"SESSION", "CALLEE-URI"}), "ann");
    EXPECT_GE(std::stoi(textAt(report, {"SESSION", "DURATION-TIME"})), 61);
    EXPECT_EQ(textAt(report, {"VIDEO", "CODEC"}), "H264");
    EXPECT_EQ(textAt(report, {"VOICE", "CODEC"}), "opus");
    EXPECT_THAT(textAt(report, {"ARC", "EP"}), testing::StartsWith("127."));
    EXPECT_EQ(textAt(XmlElement::parse(posts[2]).value(), {"VIDEO"}), "missing");
}

} // namespace
