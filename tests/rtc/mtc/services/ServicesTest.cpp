#include "rtc/arc/ArcAgents.h"
#include "rtc/external/src/Message/Message.h"
#include "rtc/mtc/api/AccountDatabase.h"
#include "rtc/mtc/api/MtcClient.h"
#include "rtc/mtc/features/MessageNotification.h"
#include "rtc/sessions/names/MtcCallNames.h"
#include "rtc/sessions/profiles/Msp.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/src/toolbox/Setting.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/util/Files.h"
#include "tests/rtc/mtc/support/RunningStack.h"
#include "tests/rtc/util/LoopbackServer.h"
#include "tests/rtc/util/SecureServer.h"
#include "tests/support/Program.h"

#include <gmock/gmock.h>

using namespace rtc;
using namespace std::chrono_literals;
using testing::HasSubstr, testing::Not;

namespace {

struct Services : support::RunningStack {
    static void sendText(const std::string& receiver, const std::string& text) {
        Message::MsgContent content;
        content.type = "Text";
        content.body = text;
        Common::String box;
        long long id = 0;
        ASSERT_TRUE(Arc_AcGetAgent(ArcMessage)->send(receiver, content, box, id));
    }

    Json buddy(const std::string& user) {
        EXPECT_EQ(Mtc_BuddyQueryLoginProperties(7, uriOf(user)), ZOS_OK);
        return await(MtcBuddyQueryLoginPropertiesOkNotification).userInfo;
    }
};

TEST_F(Services, MessagesThatWereMissedAreFetchedInOrderAndOnce) {
    logIn("ann");
    logOut();
    logIn("bob");
    for (int id = 0; id < 23; ++id)
        sendText("ann", "text " + std::to_string(id));
    logOut();

    logIn("ann");
    // Bob's last message once more, as if it had been pushed just now: it shows the gap.
    Message::BoxStateMap boxes;
    long long stamp = 0;
    ASSERT_TRUE(Arc_AcGetAgent(ArcMessage)->getUpdateBoxs(0, boxes, stamp));
    const auto push = [&](int id) {
        cloud.pushMessage("ann", "Message.MoreMessage",
                          {{"type", "Text"},
                           {"msgId", Common::String(id)},
                           {"time", "1"},
                           {"account", "bob"},
                           {"body", "text " + std::to_string(id)},
                           {"boxId", boxes.begin()->first}},
                          {});
    };
    push(22);
    push(22);
    for (int id = 0; id < 23; ++id)
        EXPECT_EQ(await(MtcImTextDidReceiveNotification).userInfo[MtcImTextKey].asString(),
                  "text " + std::to_string(id));
    push(23);
    EXPECT_EQ(await(MtcImTextDidReceiveNotification).userInfo[MtcImMsgIdKey].asInt(), 23);
    EXPECT_TRUE(runUntil([&] {
        return Arc_AcGetAgent(ArcMessage)->getUpdateBoxs(0, boxes, stamp) && boxes.begin()->second.readMsgId == 22;
    }));
    EXPECT_EQ(untaken(MtcImTextDidReceiveNotification), 0u);
}

TEST(MessageNotification, FollowsTheTypeAndTheBody) {
    const auto told = [](const char* type, const char* body, bool isOnline) {
        const auto notification = mtc::notificationOf({5, "bob", type, body}, isOnline);
        return notification ? notification->userInfo.print() : "nothing";
    };
    EXPECT_THAT(told("Text", R"({"text":"hi","displayName":"Bob"})", true),
                HasSubstr(R"("MtcImTextKey":"hi","MtcImDisplayNameKey":"Bob"})"));
    EXPECT_THAT(told("Info.typing", "yes", true),
                HasSubstr(R"("MtcImInfoTypeKey":"typing","MtcImInfoContentKey":"yes"})"));
    EXPECT_THAT(told("File.Voice", R"({"fileName":"a","title":""})", false),
                HasSubstr(R"("MtcImFileTypeKey":43,"MtcImFileNameKey":"a","MtcImFileUriKey":""})"));
    EXPECT_THAT(told("File.Map", "{}", true), HasSubstr(R"("MtcImFileTypeKey":41)"));
    EXPECT_EQ(told("File.Map", "{}", false), "nothing");
}

TEST_F(Services, ABuddyIsUnknownOfflineOrOnline) {
    logIn("bob");
    logOut();
    logIn("ann");
    await(MtcUeSetPropertyOkNotification);
    EXPECT_EQ(buddy("nobody")["Status"].asInt(-1), 0);
    EXPECT_EQ(buddy("bob")["Status"].asInt(), 1);
    const Json ann = buddy("ann");
    EXPECT_EQ(ann["Status"].asInt(), 3);
    EXPECT_GT(ann["Date"].asInt(), 0);

    EXPECT_EQ(Mtc_BuddyQueryLoginProperties(7, "ann"), ZOS_FAILED);
    cloud.misbehave("getAccountStatus", peers::CloudFault::refuse("busy"));
    Mtc_BuddyQueryLoginProperties(7, uriOf("bob"));
    EXPECT_EQ(await(MtcBuddyQueryLoginPropertiesDidFailNotification).userInfo[MtcBuddyReasonKey].asString(), "busy");
}

TEST_F(Services, AConvertedDocumentIsReported) {
    logIn("ann");
    cloud.pushMessage("ann", "DocumentSharing", {{"type", "convert-success"}}, {});
    cloud.pushMessage("ann", "DocumentSharing", {{"type", "convert-failed"}, {"docId", "d7"}}, {});
    EXPECT_EQ(await(MtcDsrConvertDidFailNotification).userInfo["Id"].asString(), "d7");
    EXPECT_EQ(untaken(MtcDsrConvertOkNotification), 0u);
}

TEST_F(Services, TheServiceGetsTheLogsThatItAsksForOverHttps) {
    support::SecureServer secure;
    secure.saveCertificate(folder / "ca.pem");
    setSetting("rtc.ca_file", folder / "ca.pem");
    secure.server().Post("/um/xlogupload", [&](const httplib::Request& request, httplib::Response& response) {
        EXPECT_EQ(request.get_file_value("username").content, "ann");
        EXPECT_EQ(request.get_file_value("appkey").content, peers::Cloud::AppKey);
        if (request.has_file("upfile"))
            Zos_FileSave(folder / "logs.tgz", request.get_file_value("upfile").content);
        else
            response.status = 404;
    });
    const support::LoopbackServer serving(secure.server());
    logIn("ann");
    Msp_SetService(MspService::LogUpload, {"127.0.0.1", static_cast<uint16_t>(serving.port())});

    const Common::String soon(static_cast<long long>(wallMs() / 1000 + 600));
    cloud.pushMessage("ann", "Diagnosis", {{"Method", "log"}, {"Expires", soon}}, {});
    await(MtcAcvCommitOkNotification);
    const std::string logs = support::outputOf("tar -xzOf " + folder / "logs.tgz");
    EXPECT_THAT(logs, HasSubstr("DiagProcMsg log."));
    EXPECT_THAT(logs, Not(HasSubstr(Password)));
    EXPECT_THAT(Zos_DirRead(profilesFolder() + "/temp"), testing::IsEmpty());

    EXPECT_EQ(Mtc_AcvCommitJ(9, "{}"), ZOS_FAILED);
    EXPECT_EQ(Mtc_AcvCommitJ(9, R"({"Enforced":true,"ArchiveName":"../x","Paths":["."]})"), ZOS_FAILED);
    EXPECT_EQ(Mtc_AcvCommitJ(9, R"({"Enforced":true})"), ZOS_OK);
    EXPECT_EQ(await(MtcAcvCommitDidFailNotification).object, 9u);
}

TEST_F(Services, AReportIsPostedEachHourUntilItIsTakenButNotDuringACall) {
    std::atomic<int> posts = 0;
    httplib::Server http;
    http.Post("/call_stat", [&](const httplib::Request& request, httplib::Response& response) {
        EXPECT_EQ(request.get_header_value("Content-Type"), "text/plain");
        EXPECT_EQ(request.body, "<report/>");
        response.status = ++posts == 1 ? 500 : 200;
    });
    const support::LoopbackServer serving(http);
    const std::string report = profilesFolder() + "/upload/callsts-1-0.xml";
    Zos_DirMake(profilesFolder() + "/upload");
    support::writeFile(report, "<report/>");

    // Nobody logs in: a login starts an upload too, and would not outlast the hours that are skipped.
    ASSERT_EQ(Mtc_CliOpen("ann"), ZOS_OK);
    Mtc_DbSetValue(MTC_DB_SERVER, cloud.serverAddress().str());
    ASSERT_EQ(Mtc_CliStart(), ZOS_OK);
    Msp_SetService(MspService::Statistics, {"127.0.0.1", static_cast<uint16_t>(serving.port())});
    const auto anHourLater = [&](const std::string& logLine) {
        clock.advance(1h);
        return runUntil([&] { return logs().find(logLine) != std::string::npos; });
    };
    const auto tellOfCall = [&](const char* notification) {
        Rsd_EnbLeaveNtfnM(notification, 0, Json::object({{MtcCallIdKey, 1}}));
        await(notification);
    };

    ASSERT_TRUE(anHourLater(report + "> failed."));
    tellOfCall(MtcCallIncomingNotification);
    ASSERT_TRUE(anHourLater("StsSchdUpload collecting."));
    EXPECT_EQ(posts, 1);

    tellOfCall(MtcCallTermedNotification);
    ASSERT_TRUE(anHourLater(report + "> OK."));
    EXPECT_EQ(posts, 2);
    EXPECT_FALSE(Zos_FileIsExist(report));
}

} // namespace
