// One stack, and a call server whose every word the test chooses.

#include "peers/cloud/media/MediaService.h"
#include "rtc/arc/ArcMedia.h"
#include "rtc/external/src/CallEx/CallEx.h"
#include "rtc/mtc/MtcCall.h"
#include "rtc/mvd/MvdStatistics.h"
#include "rtc/sessions/rse/RseCallApi.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "tests/rtc/mtc/calls/StreamPackets.h"
#include "tests/rtc/mtc/support/RunningStack.h"

#include <future>

using namespace Common;
using namespace std::literals;
using CallEx::CallClientExAgent, rtc::Json;
using testing::ElementsAre, testing::HasSubstr, testing::UnorderedElementsAre;

namespace {

const std::string Voice = "m=audio 9 RTP/AVP 0\n";
const std::string NoCommonVoice = "m=audio 9 RTP/AVP 15\n"; // G.728
const std::string Picture = "m=video 9 RTP/AVP 96\na=rtpmap:96 H264/90000\na=fmtp:96 packetization-mode=1\n";
const std::string NoPicture = "m=video 0 RTP/AVP 96\n";
const std::string NoCommonPicture = "m=video 9 RTP/AVP 31\n";

String offer(const std::string& media, int version = 1) {
    return "v=0\no=bob 7 " + std::to_string(version) + " IN IP4 127.0.0.1\ns=-\nc=IN IP4 127.0.0.1\nt=0 0\n" + media;
}

/// Takes note of each request as "<operation> <call id> <its one telling property>", and refuses every accept.
class NotingServer final : public CallEx::CallServerExServer {
public:
    std::vector<std::string> requests() {
        const std::lock_guard lock(_mutex);
        return _requests;
    }

private:
    using Call = Handle<ServerCall>;

    bool release(const Call&, const long long& id, const StrStrMap& props) override {
        return note("release", id, props, "RseEx.Reason");
    }
    bool inform(const Call&, const long long& id, const StrStrMap& props) override {
        return note("inform", id, props, "keepAlive");
    }
    bool accept(const Call&, const long long& id, const StrStrMap& props, StrStrMap&) override {
        note("accept", id, props, "keepAlive");
        throw Exception("no-endpoint");
    }

    bool note(const String& operation, long long id, StrStrMap props, const char* key) {
        const std::lock_guard lock(_mutex);
        _requests.push_back((operation + " " + String(id) + " " + props[key]).str());
        return true;
    }

    std::mutex _mutex;
    std::vector<std::string> _requests;
};

struct CallEnabler : support::RunningStack {
    static constexpr long long CallId = 77;

    CallEnabler() {
        cloud.addObject("#CallServerEx", server);
        logIn("ann");
    }

    CallClientExAgent client() { return cloud.relayAgent("ann", "CallClientEx"); }

    /// Runs the main thread until the client has answered the request.
    bool ask(const std::function<bool()>& request) {
        auto answer = std::async(std::launch::async, request);
        EXPECT_TRUE(runUntil([&] { return answer.wait_for(0s) == std::future_status::ready; }));
        return answer.get();
    }

    MTC_CALL_ID invite(const std::string& media, StrStrMap props = {}) {
        props["RseEx.SDP"] = offer(media);
        client().onInvited_begin(nullptr, CallId, uriOf("bob"), props);
        invitation = await(MtcCallIncomingNotification).userInfo;
        return MTC_CALL_ID(invitation[MtcCallIdKey].asInt());
    }

    StrStrMap mediaProps(const String& description) {
        return {{"RseEx.SDP", description}, {"endpoint", endpoints[0]->objectId()}, {"content", "any"}};
    }

    MTC_CALL_ID connect(const std::string& media) {
        const MTC_CALL_ID id = invite(media);
        client().onAccepted_begin(nullptr, CallId, mediaProps(offer(media)));
        await(MtcCallConnectingNotification);
        return id;
    }

    /// The answer's description, or "refused".
    std::string update(const std::string& media) {
        StrStrMap answer;
        const StrStrMap props = mediaProps(offer(media, ++version));
        return ask([&] { return client().onUpdated(CallId, props, answer); }) ? answer["RseEx.SDP"].str() : "refused";
    }

    void ringAt(const std::string& peer, long long callId) {
        ASSERT_TRUE(ask([&] { return client().onRefer(callId, uriOf(peer), {}); }));
        ASSERT_TRUE(ask([&] { return client().onWaitingAcception(callId, {{"RseEx.AlertType", "Queued"}}); }));
        EXPECT_EQ(await(MtcCallAlertedNotification).userInfo[MtcCallAlertTypeKey], 2002);
    }

    std::vector<std::string> awaitRequests(size_t count) {
        EXPECT_TRUE(runUntil([&] { return server->requests().size() >= count; }));
        return server->requests();
    }

    /// With a fast clock, under which a request may time out on a busy machine.
    bool hurryUntil(const std::function<bool()>& condition) {
        return runUntil([&] {
            clock.advance(50ms);
            return condition();
        });
    }

    int64_t awaitEnd() { return await(MtcCallTermedNotification).userInfo[MtcCallStatusCodeKey].asInt(); }

    static int videoStreams() {
        int count = 0;
        for (MVD_STREAM_ID id = 1; id <= 8; ++id)
            count += Mvd_GetStatistics(id).has_value();
        return count;
    }

    const Handle<NotingServer> server = makeHandle<NotingServer>();
    const std::array<Handle<peers::MediaEndpoint>, 2> endpoints = cloud.media().openRelay();
    Json invitation;
    int version = 1;
};

TEST_F(CallEnabler, AnInvitationThatNobodyAcceptsEndsAfterTwoMinutes) {
    const int64_t start = rtc::monotonicMs();
    const MTC_CALL_ID id = invite(Voice, {{"RseEx.UserData", "hi"}, {"userData.clientInfo", "phone"}});
    EXPECT_EQ(invitation.print(),
              R"({"MtcCallIdKey":16777216,"MtcUserDataKey":"hi","MtcCallServerUserDataKey":"phone",)"
              R"("MtcCallUserDataParmKey":{"userData.clientInfo":"phone"}})");
    EXPECT_EQ(Mtc_CallGetPeerName(id), "bob");
    EXPECT_EQ(Mtc_CallGetCallId(id), "77");
    EXPECT_FALSE(Mtc_CallHasVideo(id));

    EXPECT_EQ(awaitTimeout(MtcCallTermedNotification).userInfo[MtcCallStatusCodeKey], 1100);
    EXPECT_GE(rtc::monotonicMs() - start, 119'900);
    EXPECT_TRUE(hurryUntil([&] { return !Rse_ExExists(id); }));
    EXPECT_EQ(Mtc_CallGetPeerName(id), "");
    EXPECT_TRUE(Rse_ConnGetAudioReport(id));
}

TEST_F(CallEnabler, WhatCannotWorkIsReleased) {
    client().onInvited_begin(nullptr, 1, uriOf("bob"), {{"RseEx.SDP", "v=0\nm=audio"}});
    EXPECT_THAT(awaitRequests(1), ElementsAre("release 1 1211"));
    EXPECT_EQ(untaken(MtcCallIncomingNotification), 0);

    ringAt("bob", 2);
    client().onAccepted_begin(nullptr, 2, {{"RseEx.SDP", offer(Voice)}});
    EXPECT_EQ(awaitEnd(), 1213);
    EXPECT_EQ(awaitRequests(2).back(), "release 2 1213");

    ringAt("bob", 3);
    client().onAccepted_begin(nullptr, 3, mediaProps(offer(NoCommonPicture)));
    EXPECT_EQ(awaitEnd(), 1204);
    EXPECT_EQ(awaitRequests(3).back(), "release 3 1204");
    EXPECT_TRUE(runUntil([] { return videoStreams() == 0; }));
}

TEST_F(CallEnabler, OfCallsThatCrossTheGreaterAccountAnswers) {
    const StrStrMap props{{"RseEx.SDP", offer(Voice)}};
    ringAt("aaaa", 1);
    client().onInvited_begin(nullptr, 2, uriOf("aaaa"), props);
    EXPECT_THAT(awaitRequests(1), ElementsAre("release 2 "));

    ringAt("zz", 3);
    client().onInvited_begin(nullptr, 4, uriOf("zz"), props);
    await(MtcCallAnsweringNotification);
    EXPECT_EQ(awaitEnd(), 1211);
    EXPECT_THAT(Mtc_GetLastReason(), HasSubstr("no-endpoint"));
    EXPECT_THAT(awaitRequests(4),
                UnorderedElementsAre("release 2 ", "release 3 1109", "accept 4 30000", "release 4 1211"));
    EXPECT_EQ(untaken(MtcCallIncomingNotification), 0);
}

TEST_F(CallEnabler, AConnectedCallIsKeptAlive) {
    const int64_t start = rtc::monotonicMs();
    connect(Voice);
    EXPECT_TRUE(hurryUntil([&] { return server->requests().size() >= 2; }));
    EXPECT_GE(rtc::monotonicMs() - start, 59'900);
    EXPECT_THAT(server->requests(), testing::Each("inform 77 30000"));
}

TEST_F(CallEnabler, TheServersReleaseFindsItsCallByTheCookie) {
    const MTC_CALL_ID id = connect(Voice);
    EXPECT_FALSE(ask([&] { return client().onReleased(5, {}); }));
    EXPECT_FALSE(ask([&] { return client().onReplaced(CallId, "a", 6, "b", {}); }));
    EXPECT_TRUE(ask([&] { return client().onInformed(5, {{"keepAlive", "30000"}}); }));

    const auto cookie = CallParams::create({{"RseEx.Cookie", String(int(id))}});
    EXPECT_TRUE(ask([&] { return client().onReleased(5, {{"reason", "Timeout:silent"}}, cookie); }));
    EXPECT_EQ(await(MtcCallTermedNotification).userInfo.print(),
              R"({"MtcCallIdKey":16777216,"MtcCallStatusCodeKey":1100,"MtcCallDescriptionKey":"silent"})");
    EXPECT_EQ(Rse_ConnGetAudioReport(id)->codecName, "PCMU");
    restart();
    EXPECT_THAT(server->requests(), testing::Each(testing::StartsWith("inform")));
}

TEST_F(CallEnabler, UpdatesOpenAndCloseOneVideoStream) {
    const MTC_CALL_ID id = connect(Voice + Picture);
    EXPECT_THAT(update(Voice + Picture), HasSubstr("H264"));
    for (int time = 0; time < 2; ++time)
        EXPECT_THAT(update(Voice + NoPicture), HasSubstr("m=video 0 "));
    EXPECT_EQ(untaken(MtcCallRmvVideoOkNotification), 1);
    EXPECT_EQ(videoStreams(), 0);

    // The stream that is opened for this finds no codec.
    EXPECT_EQ(update(Voice + NoCommonPicture), "refused");
    client().onUpdated_begin(nullptr, CallId, mediaProps(offer(Voice + Picture, ++version)));
    await(MtcCallAddVideoRequestNotification);
    EXPECT_EQ(videoStreams(), 1);
    EXPECT_TRUE(Mtc_CallHasVideo(id));
    EXPECT_EQ(update("m=audio"), "refused");
}

TEST_F(CallEnabler, ARefusedUpdateLeavesTheCallAsItWas) {
    connect(Voice);
    EXPECT_THAT(update(Voice), HasSubstr("m=audio 3"));
    for (const auto& [media, isNew] :
         {std::pair(NoCommonVoice, true), {NoCommonVoice, false}, {"m=text 9 A 1", true}}) {
        version -= !isNew;
        EXPECT_EQ(update(media), "refused") << media;
    }
    EXPECT_THAT(update(Voice), HasSubstr("m=audio 3"));
    EXPECT_EQ(untaken(MtcCallRmvAudioOkNotification) + untaken(MtcCallAddAudioRequestNotification), 0);
}

TEST_F(CallEnabler, AMediaEndpointThatRefusesEndsTheCall) {
    endpoints[0]->close();
    connect(Voice);
    EXPECT_EQ(awaitEnd(), 1213);
    EXPECT_EQ(awaitRequests(1).back(), "release 77 1213");
}

TEST_F(CallEnabler, AMediaServerThatHasLostTheCallEndsIt) {
    connect(Voice);
    const ARC_MC_ID peer = Arc_McOpen();
    ASSERT_EQ(Arc_McAddStrm(peer, 0, false, [](auto...) {}), ZOS_OK);
    ASSERT_EQ(Arc_McStart(peer, endpoints[1]->objectId().view(), "any"), ZOS_OK);
    ASSERT_TRUE(runUntil([&] { return Arc_McGetState(peer) == "CONNECTED"sv; }));
    cloud.media().loseSessions();
    EXPECT_EQ(awaitEnd(), MTC_CALL_MEDIA_FAILED);
    EXPECT_TRUE(runUntil([&] { return Arc_McGetState(peer) == "IDLE"sv; }));
}

TEST_F(CallEnabler, DataAndFilesArrive) {
    const MTC_CALL_ID id = connect(Voice);
    const ARC_MC_ID peer = Arc_McOpen();
    for (const uint32_t type : {2, 3, 4})
        ASSERT_EQ(Arc_McAddStrm(peer, type, type != 3, [](auto...) {}), ZOS_OK);
    ASSERT_EQ(Arc_McStart(peer, endpoints[1]->objectId().view(), "any"), ZOS_OK);
    ASSERT_TRUE(runUntil([&] { return Arc_McGetState(peer) == "CONNECTED"sv; }));
    const auto send = [&](uint32_t type, const rtc::Bytes& packet) {
        ASSERT_TRUE(runUntil([&] { return Arc_McSend(peer, type, packet) == ZOS_OK; }));
    };

    send(2, support::dataPacket("broken", ""));
    send(2, support::dataPacket("pen\0"sv, "red\0"sv));
    EXPECT_EQ(await(MtcCallStreamDataReceivedNotification).userInfo,
              Json::object({{MtcCallIdKey, id}, {MtcCallDataNameKey, "pen"}, {MtcCallDataValueKey, "red"}}));
    ASSERT_TRUE(runUntil([&] {
        Arc_McSend(peer, 3, support::dataPacket("a\0"sv, ""));
        return untaken(MtcCallStreamDataReceivedNotification) > 0;
    }));
    EXPECT_EQ(await(MtcCallStreamDataReceivedNotification).userInfo,
              Json::object({{MtcCallIdKey, id}, {MtcCallDataNameKey, "a"}}));

    const std::string pieces[] = {std::string(9000, 'a'), "b", std::string(700, 'c')};
    send(4, support::fileHeader("../notes.txt\0"sv, "page 1\0"sv, 9701));
    for (const std::string& piece : pieces)
        send(4, support::fileChunk(piece));
    const Json file = await(MtcCallStreamFileReceivedNotification).userInfo;
    EXPECT_EQ(file[MtcCallFileNameKey], "../notes.txt");
    EXPECT_EQ(file[MtcUserDataKey], "page 1");
    const std::filesystem::path path = file[MtcCallFilePathKey].asString();
    EXPECT_EQ(path.parent_path(), profilesFolder() + "/temp");
    EXPECT_EQ(support::readFile(path), pieces[0] + pieces[1] + pieces[2]);
}

} // namespace
