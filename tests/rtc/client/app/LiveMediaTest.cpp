// Real sound and pictures through the room server.
#include "rtc/media/devices/video/portrait/Portrait.h"
#include "rtc/media/video/codecs/Codecs.h"
#include "rtc/media/video/send/LayeredEncoder.h"
#include "rtc/src/client/Vyx.h"
#include "rtc/src/toolbox/ByteWriter.h"
#include "tests/rtc/client/app/LiveMeeting.h"
#include "tests/support/Eventually.h"

#include <gmock/gmock.h>
#include <random>

namespace {

using support::LiveMeeting;
using support::PictureCounter;
using testing::HasSubstr;
using testing::IsEmpty;

/// A second of Ann at 15 frames a second, in three layers that are wider than the camera's: 192, 384 and 768.
void writeSvcFile(const std::string& path) {
    const qivmme::LayerPlan layers{{192, 108, 15, 60'000}, {384, 216, 15, 120'000}, {768, 432, 15, 240'000}};
    const qivmme::Portrait portrait("ann", 768, 432);
    const auto coding = qivmme::codingOf(qivmme::VideoCodecType::H264Svc);
    qivmme::LayeredEncoder encoder;
    rtc::Bytes file;
    rtc::ByteWriter out(file);
    out.u16(768).u16(432).u8(15);
    for (int index = 0; index < 16; ++index) {
        qivmme::I420Frame picture = portrait.frameAt(index / 15.0);
        picture.captureTimeMs = index * 1000 / 15;
        const std::vector<qivmme::EncodedFrame> frames = encoder.encode(picture, {coding, layers, 4}, false).frames;
        for (const qivmme::EncodedFrame& frame : frames) {
            const uint32_t endOfFrame = &frame == &frames.back() ? 0x8000 : 0;
            out.u8(uint8_t(frame.units.size())).u16(uint16_t(endOfFrame | frame.layer.word()));
            for (const rtc::Bytes& unit : frame.units)
                out.u16(uint16_t(unit.size())).bytes(unit);
        }
    }
    support::writeFile(path, rtc::asText(file));
}

TEST(LiveMedia, SpeechAndPictureArriveAndASmallerLayerIsASmallerPicture) {
    LiveMeeting meeting;
    PictureCounter picture("ann");
    meeting.begin();
    for (const int layer : {2, 1, 0}) {
        Vyx_SubscribeVideo("r", "ann", layer, 6);
        EXPECT_TRUE(picture.sees(5, 160 << layer, 160 << layer)) << layer;
    }
    EXPECT_TRUE(meeting.hearsAnn());
    // A tunnel of 1280 bytes has to let the key frames' packets pass.
    EXPECT_THAT(meeting.largestDatagram(), testing::AllOf(testing::Gt(1100u), testing::Le(1212u)));
    EXPECT_THAT(Vyx_GetActorStatistics("r", "ann"), HasSubstr("Video Subscribe Stats:"));
    EXPECT_THAT(meeting.ann->GetConfigStatistics("r"), testing::AllOf(HasSubstr("opus"), HasSubstr("H264")));
    EXPECT_THAT(meeting.errors(), IsEmpty());
}

TEST(LiveMedia, ThePictureKeepsMovingAtTenPercentLoss) {
    LiveMeeting meeting;
    PictureCounter picture("ann");
    const peers::RoomLinkFaults lossy{.loss = 0.1, .delayMs = 10};
    meeting.setFaults("ann", {.up = lossy, .down = lossy});
    meeting.setFaults("bob", {.up = lossy, .down = lossy});
    meeting.begin();
    Vyx_SubscribeVideo("r", "ann", 1, 14);
    EXPECT_TRUE(picture.sees(50));
    EXPECT_TRUE(meeting.hearsAnn());
}

TEST(LiveMedia, OnANarrowLinkThePictureGivesWayAndTheSoundStays) {
    LiveMeeting meeting;
    PictureCounter picture("ann");
    meeting.begin();
    // Without the grain of a real sensor, the drawn portrait needs less than 200 kbit/s.
    const support::FilteredCamera grainy([random = std::minstd_rand()](qivmme::I420Frame& frame) mutable {
        for (uint8_t& luma : std::span(frame.edit().y, frame.width() * frame.height()))
            luma = std::clamp(luma + int(random() % 33) - 16, 0, 255);
    });
    meeting.ann->SetVideoCapture("r", grainy.Id);
    Vyx_SubscribeVideo("r", "ann", 2, 14);
    ASSERT_TRUE(picture.sees(1));
    meeting.setFaults("bob", {.down = {.rate = 200'000}});
    // Unless the picture gives way, two thirds of the packets are lost and none is decoded. Its size is not checked,
    // since a busy machine makes so few large ones that they fit.
    EXPECT_TRUE(picture.sees(20));
    EXPECT_TRUE(meeting.hearsAnn());
}

TEST(LiveMedia, ASharedScreenIsRenderedUnderTheRoomsId) {
    LiveMeeting meeting;
    PictureCounter screen("r");
    meeting.begin();
    meeting.ann->SetScreenCapture("r", std::string(MdlVideoFrontCamera));
    meeting.request([&] { meeting.ann->SetRoom("r", "VyxRoomScreen:ann"); });
    Vyx_SubscribeVideo("r", "r", 1, 2);
    EXPECT_TRUE(screen.sees(3, 640));
    EXPECT_THAT(meeting.errors(), IsEmpty());
}

TEST(LiveMedia, AnSvcFileTakesTheCamerasPlaceInEveryLayerAndLoops) {
    LiveMeeting meeting;
    PictureCounter picture("ann");
    const std::string file = meeting.folder / "film.svc";
    writeSvcFile(file);
    meeting.begin();
    Vyx_SubscribeVideo("r", "ann", 2, 6);
    ASSERT_TRUE(picture.sees(1));

    ASSERT_EQ(Vyx_OpenFileAsCamera(file), 0);
    meeting.ann->SetVideoCapture("r", file);
    for (const int layer : {2, 0, 1}) {
        Vyx_SubscribeVideo("r", "ann", layer, 6);
        EXPECT_TRUE(picture.sees(layer == 1 ? 20 : 3, 192 << layer, 192 << layer)) << layer;
    }

    meeting.ann->SetVideoCapture("r", std::string(MdlVideoFrontCamera));
    Vyx_CloseFile(file);
    EXPECT_TRUE(picture.sees(3, 320, 320));
    EXPECT_THAT(meeting.errors(), IsEmpty());
}

TEST(LiveMedia, PerActorMode) {
    LiveMeeting meeting(4);
    PictureCounter picture("ann");
    meeting.begin();
    Vyx_SubscribeVideo("r", "ann", 0, 6);
    EXPECT_TRUE(picture.sees(10));
    EXPECT_TRUE(meeting.hearsAnn());
}

TEST(LiveMedia, MembersComeAndGoAndTheClientIsTerminatedWhileMediaRuns) {
    LiveMeeting meeting;
    PictureCounter picture("ann");
    meeting.begin();
    Vyx_SetNetworkLimits({.delayMs = 5}, true);
    Vyx_SetNetworkLimits({.delayMs = 5}, false);
    const std::jthread asker([](const std::stop_token& stop) {
        for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(3)))
            Vyx_GetActorStatistics("r", "ann");
    });
    for (int round = 0; round < 3; ++round) {
        meeting.request([&] { meeting.ann->Leave("r"); });
        meeting.begin();
        Vyx_SetVideoCapture("r", std::string(MdlVideoFrontCamera));
        meeting.request([&] { Vyx_SetActor("r", "bob", "VyxActorStates:12"); });
        meeting.ann->SubscribeVideos("r", {{"bob", 0, 6}});
        Vyx_SubscribeVideo("r", "ann", 0, 6);
        ASSERT_TRUE(picture.sees(2)) << round;
    }
    EXPECT_THAT(meeting.errors(), IsEmpty());
    Vyx_Terminate();
}

TEST(LiveMedia, TheDevicesCanBeTriedOutsideARoom) {
    LiveMeeting meeting;
    support::writeWav(meeting.folder / "test.wav", meeting.speech);
    EXPECT_EQ(meeting.bob.StartDeviceTest(vyx::DeviceType::Speaker, meeting.folder / "test.wav"), 0);
    EXPECT_EQ(meeting.bob.StartDeviceTest(vyx::DeviceType::Speaker, meeting.folder / "test.wav"), -1);
    EXPECT_TRUE(meeting.hearsAnn());
    meeting.bob.StopDeviceTest(vyx::DeviceType::Speaker);

    EXPECT_EQ(meeting.bob.StartDeviceTest(vyx::DeviceType::Microphone), 0);
    EXPECT_EQ(meeting.bob.SetAudioSendFile("", meeting.folder / "test.wav"), 0);
    EXPECT_TRUE(support::eventually([&] { return meeting.bob.GetMicTestLevel() > 60; }));
    EXPECT_EQ(meeting.bob.SetAgc(true, -5), 0);
    EXPECT_EQ(meeting.bob.StartDeviceTest(vyx::DeviceType(9)), -1);
}

} // namespace
