// Simulated streams through real clients and the room server.
#include "rtc/src/client/qod/QodcPacket.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "tests/rtc/client/support/SimulatedMeeting.h"

#include <gmock/gmock.h>

namespace {

using namespace std::chrono_literals;
using namespace testing;
using support::SimulatedMeeting;
using support::TestClient;
using vyx::LayerLevels;
using vyx::VideoEvent;
using Stream = support::SimulatedStreams::Stream;
using Received = support::SimulatedStreams::Received;

/// Ann sends, and Bob watches her largest picture.
struct Media : Test {
    explicit Media(uint32_t mode = 0) : meeting({.mode = mode}) {
        bob.SubscribeVideos("r", {{"ann", 2, 14}});
        meeting.run(1s);
    }

    /// What the streams are given within ten seconds.
    std::vector<Received> watch(std::initializer_list<Stream*> streams) {
        for (Stream* const stream : streams)
            stream->received = {};
        meeting.run(10s);
        std::vector<Received> all;
        for (const Stream* const stream : streams)
            all.push_back(stream->received);
        return all;
    }
    Received watch(Stream* stream) { return watch({stream}).front(); }
    /// The share of the sound in such a span that is there so many milliseconds after it was sent.
    double soundWithin(int64_t ms, Stream& heard, std::chrono::milliseconds span = 60s) {
        std::map<int64_t, int64_t> delays;
        heard.received = {};
        heard.onPacket = [&](int64_t sentMs) { delays.emplace(sentMs, rtc::monotonicMs() - sentMs); };
        meeting.run(span);
        heard.onPacket = nullptr;
        return double(std::ranges::count_if(delays, [&](const auto& delay) { return delay.second <= ms; })) /
               double(span / std::chrono::milliseconds(ann.streams.soundPacketMs));
    }
    Stream* picture() { return bob.streams.video("ann"); }
    Stream* sound() { return bob.streams.audio("ann"); }
    Stream& camera() { return *ann.streams.video("ann"); }

    void setCameras(bool areOn) {
        for (TestClient* const client : {&ann, &bob})
            client->SetActors("r", false, {}, areOn ? "VyxActorStates:12" : "VyxActorStates:8");
        meeting.settle();
    }

    void shareScreen(TestClient& sharer) {
        sharer.SetScreenCapture("r", "desktop");
        sharer.SetRoom("r", "VyxRoomScreen:" + sharer.id);
        meeting.run(1s);
    }

    SimulatedMeeting meeting;
    TestClient& ann = meeting.join("ann", true);
    TestClient& bob = meeting.join("bob", true);
};

TEST_F(Media, EachSubscriberGetsItsOwnLayerAndOnlyWhatIsWatchedIsEncoded) {
    EXPECT_EQ(picture()->received.keyFrames, 1);
    TestClient& cid = meeting.join("cid");
    cid.SubscribeVideos("r", {{"ann", 0, 2}});
    meeting.run(1s);
    EXPECT_EQ(camera().levels, (LayerLevels{3, 0, 15, 0}));
    EXPECT_EQ(bob.streams.video("bob")->levels, LayerLevels{});

    const auto got = watch({picture(), cid.streams.video("ann"), cid.streams.audio("ann"), cid.streams.audio("bob")});
    EXPECT_THAT(got[0].frames, ElementsAre(0, 0, 300, 0));
    EXPECT_THAT(got[1].frames, ElementsAre(60, 0, 0, 0));
    EXPECT_NEAR(got[2].packets, 167, 1);
    EXPECT_NEAR(got[3].packets, 167, 1);

    bob.SubscribeVideos("r", {{"ann", 0, 6}});
    meeting.run(1s);
    EXPECT_THAT(watch(picture()).frames, ElementsAre(140, 0, 0, 0));
    bob.UnsubscribeVideos("r", {"ann"});
    cid.Leave("r");
    meeting.run(1s);
    EXPECT_EQ(picture(), nullptr);
    EXPECT_EQ(camera().levels, LayerLevels{});
}

TEST_F(Media, ASubscriberAboveTheTopLayerGetsThatOneAlsoAfterAPause) {
    bob.SubscribeVideos("r", {{"ann", 3, 14}});
    for (const char* const states : {"VyxActorStates:15", "VyxActorStates:0"}) {
        ann.SetActors("r", false, {}, states);
        meeting.run(1s);
        const auto paused = watch({picture(), sound()});
        EXPECT_EQ(paused[0].packets + paused[1].packets, 0);
        ann.SetActors("r", false, {}, "VyxActorStates:12");
        const Received resumed = watch(picture());
        EXPECT_EQ(resumed.keyFrames, 1);
        EXPECT_GE(resumed.frames[2], 285);
    }
}

TEST_F(Media, AtTenPercentLossOnBothLegsRepeatsKeepTheLargePictureMoving) {
    const peers::RoomLinkFaults lossy{.loss = 0.1, .delayMs = 25};
    meeting.server.setFaults("ann", {.up = lossy, .down = lossy});
    meeting.server.setFaults("bob", {.up = lossy, .down = lossy});
    meeting.run(20s);
    const Received got = watch(picture());
    EXPECT_GE(got.frames[2], 290);
    EXPECT_LE(got.missing, got.packets / 100);
}

TEST_F(Media, TwentyPercentLossIsNoCongestionAndHardlyAPacketStaysLost) {
    const peers::RoomLinkFaults lossy{.loss = 0.2, .delayMs = 25};
    meeting.server.setFaults("ann", {.up = lossy, .down = lossy});
    meeting.server.setFaults("bob", {.up = lossy, .down = lossy});
    meeting.run(20s);
    for (int round = 0; round < 3; ++round) {
        const auto got = watch({picture(), sound()});
        EXPECT_GE(got[0].frames[2], 290) << round;
        EXPECT_LE(got[0].missing, got[0].packets / 100) << round;
        EXPECT_LE(got[1].missing, 1) << round;
    }
}

TEST_F(Media, SoundThatTheLinkLosesIsThereALittleLaterAndPassedOnOnce) {
    const auto shareWithin60Ms = [&] {
        meeting.run(20s);
        return soundWithin(60, *sound());
    };
    // At 3 % the client's protection stays off.
    for (const double loss : {0.03, 0.05, 0.2}) {
        for (const std::string lossyMember : {"ann", "bob"}) {
            const peers::RoomLinkFaults lossy{.loss = loss, .delayMs = 25};
            meeting.server.setFaults(lossyMember, {.up = lossy, .down = lossy});
            EXPECT_GE(shareWithin60Ms(), 0.995) << lossyMember << loss;
            if (lossyMember == "ann") {
                EXPECT_LE(sound()->received.packets, 1001);
            }
            meeting.server.setFaults(lossyMember, {});
        }
    }
}

TEST_F(Media, TheLossOfShortPacketsOfSoundIsHiddenAsWell) {
    ann.streams.soundPacketMs = 20;
    const peers::RoomLinkFaults lossy{.loss = 0.2, .delayMs = 25};
    meeting.server.setFaults("ann", {.up = lossy, .down = lossy});
    meeting.run(20s);
    EXPECT_GE(soundWithin(60, *sound()), 0.995);
}

TEST_F(Media, OnASlowLinkNoCopiesDelayTheSoundOnceALossIsOverOrTheCamerasAreOff) {
    // Once in forty times the link stays full for a few seconds more.
    constexpr int Rounds = 3;
    for (const uint32_t rate : {36'000, 52'000}) {
        for (const bool afterLoss : {true, false}) {
            SCOPED_TRACE(std::to_string(rate) + (afterLoss ? " after a loss" : " after the cameras"));
            const peers::RoomLinkFaults slow{.delayMs = 25, .rate = rate};
            peers::RoomLinkFaults before = slow;
            before.loss = afterLoss ? 0.15 : 0;
            double up = 0;
            double down = 0;
            for (int round = 0; round < Rounds; ++round) {
                setCameras(!afterLoss);
                meeting.server.setFaults("ann", {.up = before, .down = before});
                meeting.run(15s);
                setCameras(false);
                meeting.server.setFaults("ann", {.up = slow, .down = slow});
                meeting.run(10s);
                up += soundWithin(100, *sound()) / Rounds;
                down += soundWithin(100, *ann.streams.audio("bob")) / Rounds;
            }
            EXPECT_GE(up, 0.97);
            EXPECT_GE(down, 0.97);
        }
    }
}

TEST_F(Media, OnAFartherNetworkThePictureIsSoonLargeAgainWhetherTheCamerasWereOnOrOff) {
    ann.SubscribeVideos("r", {{"bob", 2, 14}});
    for (const int fartherMs : {150, 300}) {
        for (const bool wereOn : {true, false}) {
            SCOPED_TRACE(std::to_string(fartherMs) + (wereOn ? " with cameras" : " without cameras"));
            const peers::RoomLinkFaults near{.delayMs = 25};
            const peers::RoomLinkFaults far{.delayMs = 25 + fartherMs};
            meeting.server.setFaults("ann", {.up = near, .down = near});
            meeting.run(30s);
            setCameras(wereOn);
            meeting.run(5s);
            meeting.server.setFaults("ann", {.up = far, .down = far});
            meeting.run(5s);
            setCameras(true);
            meeting.run(10s);
            for (const Received& got : watch({picture(), ann.streams.video("bob")}))
                EXPECT_GE(got.frames[2], 285);
        }
    }
}

TEST_F(Media, LossThatIsNotRepairedInTimeSwitchesProtectionOnAndOffAgain) {
    meeting.server.setFaults("ann", {.up = {.loss = 0.1, .delayMs = 450}, .down = {.delayMs = 450}});
    meeting.run(30s);
    EXPECT_THAT(camera().fecPercent, AllOf(Ge(20), Le(60)));
    EXPECT_EQ(ann.streams.audio("ann")->fecPercent, 100);

    // Streams that are closed and opened again meanwhile are protected from the start.
    for (const char* const states : {"VyxActorStates:0", "VyxActorStates:12"}) {
        ann.SetActors("r", false, {}, states);
        meeting.run(1s);
    }
    EXPECT_GE(camera().fecPercent, 20);
    EXPECT_EQ(ann.streams.audio("ann")->fecPercent, 100);

    meeting.server.setFaults("ann", {});
    meeting.run(10s);
    EXPECT_EQ(camera().fecPercent + ann.streams.audio("ann")->fecPercent, 0);
}

TEST_F(Media, AfterAnOutageTheLargePictureIsBackAtOnceAndStays) {
    const peers::RoomLinkFaults good{.delayMs = 25, .rate = 800'000};
    const peers::RoomLinkFaults out{.loss = 1, .delayMs = 25};
    const std::pair<const char*, peers::RoomFaults> outages[] = {
        {"ann", {.up = out, .down = out}}, {"ann", {.up = out, .down = good}}, {"bob", {.up = out, .down = out}}};
    for (const auto& [member, outage] : outages) {
        for (const auto duration : {700ms, 2000ms, 10'000ms}) {
            SCOPED_TRACE(member + std::to_string(duration.count()));
            meeting.server.setFaults(member, {.up = good, .down = good});
            meeting.run(10s);
            meeting.server.setFaults(member, outage);
            meeting.run(duration);
            meeting.server.setFaults(member, {.up = good, .down = good});
            // The packets of the outage, which are not repeated, would make it more.
            EXPECT_THAT(watch(picture()).frames, ElementsAre(0, 0, AllOf(Ge(290), Le(305)), 0));
        }
    }
}

struct NarrowLink : Media, WithParamInterface<bool> {};

TEST_P(NarrowLink, ThePictureGivesWayTheSoundStaysAndBothRecover) {
    const bool upload = GetParam();
    const peers::RoomLinkFaults narrow{.rate = 200'000};
    meeting.server.setFaults(upload ? "ann" : "bob",
                             upload ? peers::RoomFaults{.up = narrow} : peers::RoomFaults{.down = narrow});
    meeting.run(5s);
    for (int round = 0; round < 6; ++round) {
        const auto got = watch({picture(), sound()});
        EXPECT_GE(got[0].frames[0] + got[0].frames[1] + got[0].frames[2], 50) << round;
        EXPECT_LE(got[0].frames[2], 30) << round;
        EXPECT_GE(got[1].packets, 160) << round;
    }
    meeting.server.setFaults(upload ? "ann" : "bob", {});
    meeting.run(40s);
    EXPECT_THAT(watch(picture()).frames, ElementsAre(0, 0, 300, 0));
}

INSTANTIATE_TEST_SUITE_P(UpAndDown, NarrowLink, Bool());

TEST_F(Media, OnAVerySlowLinkThePictureIsSmallAndStillMoves) {
    const peers::RoomLinkFaults slow{.delayMs = 25, .rate = 90'000};
    for (const auto& [member, faults] : {std::pair("ann", peers::RoomFaults{.up = slow}), {"bob", {.down = slow}}}) {
        meeting.server.setFaults(member, faults);
        meeting.run(10s);
        for (int round = 0; round < 3; ++round)
            EXPECT_GE(watch(picture()).frames[0], 80) << member << round;
        meeting.server.setFaults(member, {});
        meeting.run(40s);
    }
}

TEST_F(Media, HardlyAnySoundIsLostWhenALinkBecomesNarrowBothWays) {
    const peers::RoomLinkFaults good{.delayMs = 25};
    const peers::RoomLinkFaults narrow{.delayMs = 25, .rate = 200'000};
    ann.SubscribeVideos("r", {{"bob", 2, 14}});
    for (Stream* const heard : {sound(), ann.streams.audio("bob")}) {
        meeting.server.setFaults("ann", {.up = good, .down = good});
        meeting.run(60s);
        meeting.server.setFaults("ann", {.up = narrow, .down = narrow});
        EXPECT_GE(soundWithin(400, *heard, 3s), 0.9) << heard->name;
    }
}

TEST_F(Media, SomebodysTransferOnOneWayLeavesThePictureThatGoesTheOther) {
    const peers::RoomLinkFaults free{.delayMs = 25};
    const peers::RoomLinkFaults shared{.delayMs = 25, .rate = 1'000'000, .isShared = true};
    // Ann sends, and Bob watches.
    const std::pair<const char*, peers::RoomFaults> transfers[] = {{"ann", {.up = free, .down = shared}},
                                                                   {"bob", {.up = shared, .down = free}}};
    for (const auto& [member, transfer] : transfers) {
        meeting.server.setFaults(member, {.up = free, .down = free});
        meeting.run(20s);
        meeting.server.setFaults(member, transfer);
        for (int round = 0; round < 2; ++round)
            EXPECT_THAT(watch(picture()).frames, ElementsAre(0, 0, Ge(285), 0)) << member << round;
        meeting.server.setFaults(member, {});
    }
}

TEST_F(Media, AnUploadThatCarriesTheLargePictureOnlyAsASlideShowSendsASmallerOne) {
    meeting.server.setFaults("ann", {.up = {.rate = 280'000}});
    meeting.run(6s);
    const Received got = watch(picture());
    EXPECT_GE(got.frames[1] + got.frames[2], 140);
}

TEST_F(Media, KeyFrameRequestsReachTheSenderWhoSendsOneASecond) {
    meeting.run(2s);
    const int before = camera().keyFramesSent;
    for (int i = 0; i < 3; ++i) {
        bob.streams.raise(VideoEvent::KeyFrameWanted, "ann");
        meeting.run(300ms);
    }
    EXPECT_EQ(camera().keyFramesSent, before + 1);
}

TEST_F(Media, AViewerWhoAsksOnceASecondGetsAKeyFrameEachTimeAlsoWhenARequestArrivesSooner) {
    for (const auto sinceLast : {2000ms, 1000ms, 960ms}) {
        meeting.run(sinceLast - 100ms);
        const int before = camera().keyFramesSent;
        bob.streams.raise(VideoEvent::KeyFrameWanted, "ann");
        meeting.run(100ms);
        EXPECT_EQ(camera().keyFramesSent, before + 1) << sinceLast.count();
    }
}

TEST_F(Media, WhoeverComesBackIsSeenEvenWhenAnEarlierRequestForLayersArrivesLate) {
    meeting.server.setFaults("ann", {.down = {.delayMs = 50}});
    bob.SubscribeVideos("r", {{"ann", 0, 14}});
    meeting.settle();
    ann.Leave("r");
    meeting.settle();
    ann.Join("r", "", "Ann", 7);
    meeting.settle();
    ann.SetVideoCapture("r", "camera");
    ann.SetActors("r", false, {}, "VyxActorStates:12");
    meeting.run(1s);
    bob.SubscribeVideos("r", {{"ann", 2, 14}});
    meeting.run(1s);
    EXPECT_GE(watch(picture()).frames[2], 290);
}

TEST_F(Media, AKeyFrameComesSoonEvenWhenAllIsLostForAMomentAndOnlyOnce) {
    TestClient& cid = meeting.join("cid", true);
    bob.SubscribeVideos("r", {{"ann", 2, 14}, {"cid", 2, 14}});
    const auto keyFramesWithin = [&](std::chrono::milliseconds span, std::chrono::milliseconds lostFor) {
        meeting.run(2s);
        const peers::RoomLinkFaults usual{.delayMs = 25};
        const int anns = camera().keyFramesSent, cids = cid.streams.video("cid")->keyFramesSent;
        meeting.server.setFaults("bob", {.up = {.loss = 1, .delayMs = 25}, .down = usual});
        for (const char* const sender : {"ann", "cid"})
            bob.streams.raise(VideoEvent::KeyFrameWanted, sender);
        meeting.run(lostFor);
        meeting.server.setFaults("bob", {.up = usual, .down = usual});
        meeting.run(span - lostFor);
        return std::pair(camera().keyFramesSent - anns, cid.streams.video("cid")->keyFramesSent - cids);
    };
    EXPECT_EQ(keyFramesWithin(3s, 0ms), std::pair(1, 1));
    EXPECT_EQ(keyFramesWithin(150ms, 50ms), std::pair(1, 1));
    EXPECT_EQ(keyFramesWithin(700ms, 400ms), std::pair(1, 1));
}

TEST_F(Media, AKeyFrameIsAskedForUntilItComes) {
    meeting.run(2s);
    const int before = camera().keyFramesSent;
    // Ann doesn't hear the first requests, and right after a key frame she ignores more of them.
    meeting.server.setFaults("ann", {.down = {.loss = 1}});
    bob.streams.raise(VideoEvent::KeyFrameWanted, "ann");
    meeting.run(200ms);
    meeting.server.setFaults("ann", {});
    meeting.run(200ms);
    EXPECT_EQ(camera().keyFramesSent, before + 1);
    bob.streams.raise(VideoEvent::KeyFrameWanted, "ann");
    meeting.run(5s);
    EXPECT_EQ(camera().keyFramesSent, before + 2);
}

TEST_F(Media, TheScreenFollowsItsSharer) {
    TestClient& cid = meeting.join("cid");
    cid.SubscribeVideos("r", {{"r", 1, 14}});
    shareScreen(ann);
    EXPECT_THAT(watch(cid.streams.video("r")).frames, ElementsAre(0, 300, 0, 0));
    EXPECT_EQ(bob.streams.video("r"), nullptr);

    shareScreen(bob);
    EXPECT_EQ(ann.streams.video("r")->source, "");
    cid.streams.raise(VideoEvent::KeyFrameWanted, "r");
    meeting.run(1s);
    cid.streams.raise(VideoEvent::KeyFrameWanted, "r");
    meeting.run(2ms);
    // The server would take copies of the request that come so late for new ones.
    meeting.server.setFaults("cid", {.up = {.delayMs = 500}});
    EXPECT_EQ(watch(cid.streams.video("r")).keyFrames, 1);

    bob.Leave("r");
    meeting.run(1s);
    EXPECT_FALSE(ann.streams.video("r") || cid.streams.video("r"));
}

TEST_F(Media, TheCallerHearsOfLevelsPicturesAndConnectionsWhenTheyChange) {
    meeting.run(3s);
    const std::string head = R"(,"VyxRoomId":"r","VyxActor":)";
    EXPECT_EQ(bob.takeEvents(VyxEvent::AudioLevels).back(), R"({"VyxEvent":9)" + head + R"({"ann":76,"bob":76}})");
    EXPECT_THAT(bob.takeEvents(VyxEvent::OwnNetwork).back(), StartsWith(R"({"VyxEvent":12)" + head + R"({"bob":)"));
    EXPECT_THAT(bob.takeEvents(VyxEvent::ActorNetwork), ElementsAre(R"({"VyxEvent":13)" + head + R"({"ann":5}})"));

    const auto stateAfter = [&](std::chrono::seconds wait, uint32_t framesPerSecond) {
        meeting.run(wait);
        bob.streams.raise(VideoEvent::RenderRate, "ann", framesPerSecond);
        meeting.run(10ms);
        return bob.takeEvents(VyxEvent::VideoState);
    };
    EXPECT_THAT(stateAfter(0s, 30),
                ElementsAre(R"({"VyxEvent":10,"VyxRoomId":"r","VyxRoomScreen":3,"VyxActor":{"ann":1}})"));
    EXPECT_THAT(stateAfter(2s, 0), IsEmpty());
    EXPECT_THAT(stateAfter(1s, 0), ElementsAre(EndsWith(R"({"ann":2}})")));
    ann.SetActors("r", false, {}, "VyxActorStates:15");
    EXPECT_THAT(stateAfter(1s, 0), ElementsAre(EndsWith(R"({"ann":3}})")));
    EXPECT_THAT(bob.takeEvents(VyxEvent::AudioLevels), ElementsAre(EndsWith(R"({"ann":0,"bob":76}})")));
}

TEST_F(Media, Statistics) {
    bob.SubscribeVideos("r", {{"r", 1, 4}});
    shareScreen(ann);
    EXPECT_THAT(
        bob.GetNetworkStatistics("r"),
        MatchesRegex("Send Statistic:\r\n  Packets:        [0-9]+\r\n  RTT:            1\r\n  Jitter:         0\r\n"
                     "  Lost:           0\r\n  Lost Ratio:     0\r\n  BitRate/BWE:    [0-9]+/3000\r\n"
                     "  AudFec/VidFec:  0/0\r\nRecv Statistic:\r\n  Packets:        [0-9]+\r\n.*"
                     "  EBitRate:       [0-9]{3,4}\r\n"));
    const std::string roleAndState = "       Role:      7\r\n      State:      12\r\n";
    EXPECT_EQ(bob.GetActorStatistics("r", "ann"),
              "Audio Receiving Stats:\r\n  Rows\r\nVideo Receiving Stats:\r\n  Rows\r\n"
              "Video Subscribe Stats:\r\n  Subscribe:      S2T14\r\n" +
                  roleAndState);
    EXPECT_EQ(ann.GetActorStatistics("r", "ann"), "Audio Sending Stats:\r\n  Rows\r\nVideo Sending Stats:\r\n  Rows\r\n"
                                                  "Video Subscribe Stats:\r\n  Subscribe:      N/A\r\n" +
                                                      roleAndState + "Screen Send Stats:\r\n  Rows\r\n");
    EXPECT_EQ(bob.GetActorStatistics("r", "r"),
              "Screen Recv Stats:\r\n  Rows\r\nScreen Subscribe Stats:\r\n  Subscribe:      S1T4\r\n");
    EXPECT_EQ(bob.GetActorStatistics("r", "nobody"), "N/A");
    bob.streams.statistics.reset();
    EXPECT_EQ(bob.GetConfigStatistics("r"), "Audio Config:\r\n");
    bob.streams.statistics = std::string(5000, 'x');
    EXPECT_EQ(bob.GetActorStatistics("r", "ann"), "statistics size is too large.");
}

TEST_F(Media, TheConfigurationFileFixesTheUploadOfRoomsMadeAfterwards) {
    support::writeFile(meeting.runtime.folder / "vyx_config.ini", "bitrate.client.fixed.upload=100\n");
    TestClient& cid = meeting.join("cid", true);
    bob.SubscribeVideos("r", {{"cid", 2, 14}});
    meeting.run(2s);
    EXPECT_EQ(cid.streams.video("cid")->levels, (LayerLevels{0, 1, 0, 0}));
    EXPECT_GT(watch(bob.streams.video("cid")).frames[1], 0);
}

TEST_F(Media, ARecordingShowsWhatWeHaveSubscribedToAndEndsWithTheRoom) {
    EXPECT_EQ(bob.StartRecord("r", "meeting.mp4", true, true), 0);
    EXPECT_EQ(bob.StartRecord("r", "other.mp4", true, true), -1);
    EXPECT_EQ(bob.SetDeliverParams("r", 2, 1), -1);
    bob.SubscribeVideos("r", {{"r", 1, 4}});
    meeting.run(2s);
    const Stream& composed = *bob.streams.video("push");
    EXPECT_EQ(bob.streams.recording, "meeting.mp4");
    EXPECT_THAT(composed.relayed, ElementsAre("ann"));
    shareScreen(ann);
    EXPECT_THAT(composed.relayed, ElementsAre("ann", "r"));
    ann.Leave("r");
    meeting.settle();
    EXPECT_THAT(composed.relayed, IsEmpty());

    bob.StopRecord("r");
    EXPECT_EQ(bob.streams.recording, "");
    meeting.run(2s);
    EXPECT_EQ(bob.streams.video("push"), nullptr);
    bob.StartRecord("r", "sound.aac", true, false);
    meeting.run(2s);
    EXPECT_EQ(bob.streams.recording, "sound.aac");
    bob.Leave("r");
    EXPECT_EQ(bob.streams.recording, "");
}

TEST_F(Media, EightMembersSeeAndHearEachOther) {
    std::vector<TestClient*> all{&ann, &bob};
    while (all.size() < 8)
        all.push_back(&meeting.join("m" + std::to_string(all.size()), true));
    for (TestClient* const watcher : all)
        for (const TestClient* const other : all)
            watcher->SubscribeVideos("r", {{other->id, other == &ann ? 2 : 0, 6}});
    meeting.run(2s);
    for (TestClient* const watcher : all) {
        for (const TestClient* const other : all) {
            if (other == watcher)
                continue;
            EXPECT_GE(watcher->streams.video(other->id)->received.frames[other == &ann ? 2 : 0], 25);
            EXPECT_GE(watcher->streams.audio(other->id)->received.packets, 30);
        }
    }
}

struct PerActorMedia : Media {
    PerActorMedia() : Media(4) {}
};

TEST_F(PerActorMedia, EachReceiverGetsWhatItAsksForOnceItsSessionAllowsIt) {
    TestClient& cid = meeting.join("cid");
    cid.SubscribeVideos("r", {{"ann", 0, 2}, {"r", 0, 14}});
    shareScreen(ann);
    meeting.run(60s);
    EXPECT_EQ(camera().levels, (LayerLevels{3, 0, 15, 0}));
    const auto got = watch({picture(), sound(), cid.streams.video("ann"), cid.streams.video("r")});
    EXPECT_THAT(got[0].frames, ElementsAre(0, 0, 300, 0));
    EXPECT_NEAR(got[1].packets, 167, 1);
    EXPECT_THAT(got[2].frames, ElementsAre(60, 0, 0, 0));
    EXPECT_THAT(got[3].frames, ElementsAre(300, 0, 0, 0));
    EXPECT_THAT(cid.takeEvents(VyxEvent::ActorNetwork).back(), ContainsRegex(R"(\{"ann":[3-5],"bob":[3-5]\})"));
    EXPECT_THAT(cid.GetActorStatistics("r", "ann"), HasSubstr("\r\n\r\nSend Statistic:"));
    EXPECT_EQ(cid.GetNetworkStatistics("r"), "N/A");

    bob.UnsubscribeVideos("r", {"ann"});
    cid.UnsubscribeVideos("r", {"ann"});
    meeting.run(2s);
    EXPECT_EQ(camera().levels, LayerLevels{});
    cid.SubscribeVideos("r", {{"ann", 0, 2}});
    EXPECT_GE(watch(cid.streams.video("ann")).frames[0], 58);
}

TEST_F(PerActorMedia, TheScreenIsSeenByWhoeverAskedBeforeItsSharerCame) {
    bob.SubscribeVideos("r", {{"r", 0, 14}});
    for (int visit = 0; visit < 2; ++visit) {
        TestClient& cid = meeting.join("cid" + std::to_string(visit));
        shareScreen(cid);
        meeting.run(10s);
        EXPECT_GE(watch(bob.streams.video("r")).frames[0], 285) << visit;
        cid.Leave("r");
        meeting.settle();
    }
}

TEST_F(PerActorMedia, AMemberThatTakesTheCopiesOfARequestForNewOnesMakesOneKeyFrame) {
    meeting.run(10s);
    meeting.onDatagram = [counter = 0](rtc::Bytes& datagram) mutable {
        auto info = rtc::qod::parseQodc(datagram);
        if (!info || !info->keyFrameRequest)
            return;
        info->keyFrameRequest->counter = ++counter % 16;
        datagram = rtc::qod::buildQodc(*info).value();
    };
    const int before = camera().keyFramesSent;
    // Each comes at another moment between two turns.
    for (int i = 0; i < 15; ++i) {
        bob.streams.raise(VideoEvent::KeyFrameWanted, "ann");
        meeting.run(1002ms);
    }
    EXPECT_EQ(camera().keyFramesSent, before + 15);
    // Through a queue that has just filled it comes late.
    meeting.server.setFaults("bob", {.down = {.delayMs = 200}});
    meeting.run(150ms);
    bob.streams.raise(VideoEvent::KeyFrameWanted, "ann");
    meeting.run(1s);
    EXPECT_EQ(camera().keyFramesSent, before + 16);
}

TEST_F(PerActorMedia, AKeyFrameComesSoonEvenWhenTheRequestFallsIntoABurstOfLoss) {
    meeting.run(10s);
    const int before = camera().keyFramesSent;
    meeting.server.setFaults("bob", {.up = {.loss = 1}});
    bob.streams.raise(VideoEvent::KeyFrameWanted, "ann");
    meeting.run(80ms);
    meeting.server.setFaults("bob", {});
    meeting.run(170ms);
    EXPECT_EQ(camera().keyFramesSent, before + 1);
}

} // namespace
