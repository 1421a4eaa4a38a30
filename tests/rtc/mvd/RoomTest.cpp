// Streams as a room uses them: "H264-SVC" without RTCP, and the composed picture of a push.

#include "rtc/media/api/VideoTypes.h"
#include "rtc/media/devices/video/VideoSources.h"
#include "rtc/media/video/codecs/h264/Decoder.h"
#include "rtc/media/video/codecs/h264/NalUnit.h"
#include "rtc/media/video/picture/PictureFile.h"
#include "rtc/mvd/Module.h"
#include "rtc/src/toolbox/Setting.h"
#include "tests/rtc/mvd/VideoRig.h"

namespace rtc::mvd {
namespace {

using qivmme::LayerInfo;

const std::vector<MvdSvcLayer> TwoLayers{{160, 90, 15, 100'000}, {320, 180, 30, 250'000}};

/// A room's server: it forwards the chosen layer, or the highest there is below it.
Wire::Filter forwarding(int layer) {
    return [layer](const Packet& packet) {
        const LayerInfo info = LayerInfo::fromWord(packet.layerInfo);
        return info.spatialLayer == std::min(layer, info.highestSpatialLayer);
    };
}

class Room : public Video {
protected:
    Room() {
        openPair();
        chooseSvc(sender, TwoLayers);
        chooseSvc(receiver, TwoLayers);
        EXPECT_OK(Mvd_TptSetSend(receiver, false));
        forward.leadTo(receiver, forwarding(1));
    }

    [[nodiscard]] bool seesAtWidth(int width) {
        return runtime.runUntil([&] { return screen.last().width() == width; }) && sees("Ann", 5);
    }

    /// The spatial layers and temporal levels of the next packets.
    std::set<std::pair<int, int>> layersSent() {
        EXPECT_TRUE(sees("Ann", 2));
        forward.takeSent();
        EXPECT_TRUE(sees("Ann", 8));
        std::set<std::pair<int, int>> layers;
        for (const Packet& packet : forward.takeSent()) {
            EXPECT_LE(packet.bytes.size(), 1200u);
            const LayerInfo info = LayerInfo::fromWord(packet.layerInfo);
            layers.emplace(info.spatialLayer, info.temporalLevel);
        }
        return layers;
    }
};

TEST_F(Room, TheSendLevelsSwitchLayersAndFrameRates) {
    using testing::_, testing::Contains, testing::Each, testing::Gt, testing::Le, testing::Pair;
    ASSERT_OK(Mvd_SetEncoderSendLevel(sender, true, 0x0F0F));
    startPair();
    ASSERT_TRUE(seesAtWidth(320));
    EXPECT_THAT(layersSent(), testing::AllOf(Contains(Pair(0, _)), Contains(Pair(1, Gt(4)))));

    ASSERT_OK(Mvd_SetEncoderSendLevel(sender, true, 0x0004));
    ASSERT_TRUE(seesAtWidth(160));
    EXPECT_THAT(layersSent(), Each(Pair(0, Le(4))));
    EXPECT_TRUE(
        runtime.runUntil([&] { return support::valueInRow(Mvd_GetSentStats(sender), 4) == "160x90[4|0|0|0]"; }));

    ASSERT_OK(Mvd_SetEncoderSendLevel(sender, true, 0x0F00));
    ASSERT_TRUE(seesAtWidth(320));
    EXPECT_THAT(layersSent(), Each(Pair(1, _)));
}

TEST_F(Room, ALateReceiverAsksForAKeyFrameAndGetsIt) {
    ASSERT_OK(Mvd_SetEncoderSendLevel(sender, true, 0x0F0F));
    ASSERT_OK(Mvd_ProcStart(receiver));
    forward.leadTo(receiver, [layer = forwarding(1)](const Packet& packet) {
        return layer(packet) && !LayerInfo::fromWord(packet.layerInfo).switchingPoint;
    });
    ASSERT_OK(Mvd_ProcStart(sender));
    ASSERT_TRUE(awaitEvent(MVD_EVNT_KEY_FRAME_WANTED, receiver));
    EXPECT_EQ(screen.pictures(), 0u);

    forward.leadTo(receiver, forwarding(1));
    ASSERT_OK(Mvd_TptSendKeyFrame(sender));
    EXPECT_TRUE(seesAtWidth(320));
}

TEST_F(Room, FixedFecCarriesThePictureThroughLossWithoutKeyFrames) {
    for (const MVD_STREAM_ID id : {sender, receiver})
        ASSERT_OK(Mvd_RedSetEnable(id, true) | Mvd_SetFECFixedProtection(id, true, 255) |
                  Mvd_RedSetPayload(id, 116, 117));
    ASSERT_OK(Mvd_SetEncoderSendLevel(sender, true, 0x0F00));
    startPair();
    ASSERT_TRUE(sees("Ann", 1));
    forward.leadTo(receiver, [count = 0](const Packet&) mutable { return ++count % 10 != 0; });
    EXPECT_TRUE(sees("Ann", 70));
}

/// The push stream, with Ann received over the wire and two people whose own streams are relayed.
class Push : public Room {
protected:
    ~Push() override { Mvd_Close(push); }

    void startPush(uint32_t svcMode) {
        ASSERT_OK(Mvd_OpenEN(std::bind_front(&Push::decode, this), false, push));
        chooseSvc(push, {{848, 480, 24, 900'000}}, svcMode);
        ASSERT_OK(Mvd_SetEncoderSendLevel(push, false, qivmme::AllSendLevels) | Mvd_ProcStart(push));
        ASSERT_OK(Mvd_SetEncoderSendLevel(sender, true, 0x0F00));
        startPair();
        for (const auto& [id, name] : {std::pair{&bobs, "Bob"}, {&cys, "Cy"}}) {
            ASSERT_OK(Mvd_OpenE(sendNowhere, false, *id));
            chooseSvc(*id, {TwoLayers[0]});
            ASSERT_OK(Mvd_CaptureAttach(*id, name) | Mvd_ProcStart(*id));
        }
    }

    int decode(MVD_STREAM_ID, ByteSpan unit, uint32_t, bool endsFrame) {
        qivmme::h264::appendWithStartCode(_frame, unit);
        if (endsFrame)
            qivmme::renderFrame("pushed", _decoder.decode(std::exchange(_frame, {})).value_or(qivmme::I420Frame()));
        return ZOS_OK;
    }

    /// Waits until just these people's stamps can be read in the pushed picture. The setting test.pictures names a
    /// folder to keep that picture in.
    [[nodiscard]] bool shows(std::vector<std::string> names, const std::string& title) {
        const auto isThere = [&](const auto& stamps, const std::string& name) {
            return std::ranges::any_of(stamps, [&](const qivmme::FrameStamp& stamp) { return stamp.isOf(name); });
        };
        const bool shown = runtime.runUntil([&] {
            const auto stamps = qivmme::FrameStamp::findAll(pushed.last());
            return stamps.size() == names.size() &&
                   std::ranges::all_of(names, [&](const std::string& name) { return isThere(stamps, name); });
        });
        if (const std::string folder = setting("test.pictures"); !folder.empty())
            qivmme::writePicture(pushed.last(), folder + "/" + title + ".jpg", qivmme::PictureFileType::Jpeg);
        return shown;
    }

    const Sitter bob{"Bob", 320, 320};
    const Sitter cy{"Cy", 320, 320};
    Viewer pushed{"pushed"};
    MVD_STREAM_ID push = MVD_STREAM_NONE;
    MVD_STREAM_ID bobs = MVD_STREAM_NONE;
    MVD_STREAM_ID cys = MVD_STREAM_NONE;

private:
    qivmme::h264::Decoder _decoder;
    Bytes _frame;
};

TEST_F(Push, TheRelayedStreamsMakeAGridUntilOneIsTheMainPicture) {
    startPush(2);
    ASSERT_OK(Mvd_RelayAttach(push, bobs, MVD_RELAY_TILE) | Mvd_RelayAttach(push, cys, MVD_RELAY_TILE));
    EXPECT_TRUE(shows({"Bob", "Cy"}, "grid"));

    ASSERT_OK(Mvd_RelayAttach(push, receiver, MVD_RELAY_MAIN));
    EXPECT_TRUE(shows({"Ann"}, "main"));

    ASSERT_OK(Mvd_Close(receiver) | Mvd_Close(cys));
    EXPECT_TRUE(shows({"Bob"}, "one left"));
}

TEST_F(Push, TilesLieBelowTheMainPictureAndComeBackAfterASuspension) {
    startPush(3);
    ASSERT_OK(Mvd_RelayAttach(push, receiver, MVD_RELAY_MAIN) | Mvd_RelayAttach(push, bobs, MVD_RELAY_TILE) |
              Mvd_RelayAttach(push, cys, MVD_RELAY_TILE));
    EXPECT_TRUE(shows({"Ann", "Bob", "Cy"}, "strip"));

    ASSERT_OK(enter().run([](MvdwEngine& engine) { return engine.SuspendAllStrm(); }).result());
    pushed.forget();
    ASSERT_OK(Mvd_ResumeAllStrm());
    EXPECT_TRUE(runtime.runUntil([&] { return pushed.picturesOf("Ann") > 3 && pushed.picturesOf("Cy") > 3; }));
}

} // namespace
} // namespace rtc::mvd
