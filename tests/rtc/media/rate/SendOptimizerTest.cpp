#include "rtc/src/clock/Clock.h"
#include "rtc/src/toolbox/Endian.h"
#include "tests/rtc/media/rate/Steered.h"

#include <gmock/gmock.h>

namespace qivmme {
namespace {

using namespace std::chrono_literals;

constexpr EncodeSize Vga{640, 480};

TEST(CpuLoadModel, KnowsTheDevicesByTheirGeneration) {
    const std::pair<const char*, float> capacities[] = {
        {"iPhone7,2", 26e6f}, {"iPhone4,1", 5'324'800}, {"iPhone2,1", 0}, {"iPhone10,3", 0}, {"iPad2,5", 5'324'800},
        {"iPad4,1", 13e6f},   {"iPod5,1", 5'324'800},   {"iPod3,1", 0},   {"x86_64", 0},     {"iPhone", 0}};
    for (const auto& [name, capacity] : capacities)
        EXPECT_FLOAT_EQ(CpuLoadModel(name).EncodeThroughput(), capacity) << name;

    CpuLoadModel model("iPhone7,2");
    model.SetEncodeSize(Vga);
    EXPECT_EQ(model.FrameRateLimit(), 84);
    model.SetDecodeRate(2.75);
    model.SetCaptureRate(1.8f);
    EXPECT_EQ(model.FrameRateLimit(), 48);
    model.SetTargetLoad(0);
    EXPECT_EQ(model.FrameRateLimit(), 30);
}

class Optimizer : public testing::Test {
protected:
    void start(SendCodecType type, EncodeSize size = Vga, uint32_t startKbps = 500) {
        steered.size = size;
        optimizer.SetSender(&steered);
        optimizer.SetEncodingData({type, 2000, 10, 15, startKbps, size});
    }

    /// The network allows the same for a while.
    void allow(uint32_t kbps, int seconds = 1, uint8_t loss = 0) {
        for (; seconds > 0; --seconds) {
            clock.advance(1s);
            optimizer.SetTargetRates(kbps, loss, 100);
        }
    }

    /// One second of frames.
    void encode(uint32_t kbps, int qp) {
        for (int frame = 0; frame < 10; ++frame) {
            clock.advance(100ms);
            optimizer.OnIncomingFrame();
            optimizer.OnEncodedFrame(kbps * 100 / 8, false);
            optimizer.OnEncodedFrameInfo(qp);
        }
    }

    rtc::DrivenClock clock;
    Steered steered;
    SendOptimizer optimizer{0, steered, "iPhone3,1"};
};

TEST_F(Optimizer, AnnouncesEveryRiseOfTheRateThatIsEnough) {
    start(SendCodecType::H264);
    EXPECT_NEAR(optimizer.requiredBitrates().max, 1282, 1);
    EXPECT_NEAR(optimizer.requiredBitrates().min, 19.8, 0.1);
    start(SendCodecType::H264, {320, 240});
    ASSERT_EQ(steered.announced.size(), 1u);
    EXPECT_NEAR(rtc::loadBigEndian<uint32_t>(steered.announced[0].data()), 512'800, 100);
}

TEST_F(Optimizer, TakesTheFrameRateFromTheRateAndCorrectsItByTheQuantiser) {
    start(SendCodecType::H264);
    for (const auto& [qp, frameRate] : {std::pair{27, 9}, {35, 3}, {20, 13}}) {
        optimizer.OnEncodedFrameInfo(qp);
        EXPECT_EQ(optimizer.SelectFrameRate(300), frameRate) << qp;
    }
    optimizer.PreferSpatialOverTemporal(false);
    EXPECT_EQ(optimizer.SelectFrameRate(300), 11);
    EXPECT_EQ(optimizer.SelectFrameRate(9000), 15);
}

TEST_F(Optimizer, SavesOnceThePictureHasEnoughAndSpendsAgainInCongestion) {
    start(SendCodecType::H264);
    allow(1200);
    EXPECT_EQ(steered.mode, BitrateMode::Save);
    EXPECT_EQ(steered.kbps, 871u) << "1.7 times what is enough";
    allow(700);
    EXPECT_EQ(steered.mode, BitrateMode::Full);
    allow(700, 11);
    allow(600, 6);
    EXPECT_EQ(steered.mode, BitrateMode::Full);
    allow(600);
    EXPECT_EQ(steered.mode, BitrateMode::Save) << "the congestion is 5 s past";
    allow(600, 30);
    EXPECT_EQ(steered.mode, BitrateMode::Full) << "to probe for more";
}

TEST_F(Optimizer, ProtectionTakesItsShareButNeverMostOfTheRate) {
    start(SendCodecType::H264);
    optimizer.SetProtectionMethods({.nack = true, .fec = true});
    steered.sent = {.video = 300'000, .nack = 200'000, .fec = 500'000};
    allow(400, 1, 26);
    EXPECT_EQ(steered.kbps, 180u);
    EXPECT_TRUE(steered.protection.nack);
    EXPECT_GT(steered.protection.deltaFactor, 26);
    EXPECT_GT(steered.protection.keyFactor, steered.protection.deltaFactor);
    EXPECT_EQ(steered.sendRatio, 255 * 700 / 1200);

    optimizer.SetProtectionMethods({});
    allow(100);
    EXPECT_EQ(steered.kbps, 100u) << "nothing is kept back any more";
}

TEST_F(Optimizer, CopesWithRatesOfZeroAndUnknownLevels) {
    optimizer.SetProtectionMethods({.fec = true});
    optimizer.SetSender(&steered);
    for (const auto type : {SendCodecType::H264, SendCodecType::H264Svc}) {
        optimizer.SetCodecData({.type = type, .size = Vga});
        allow(0, 7);
        EXPECT_EQ(steered.kbps, 0u);
        EXPECT_EQ(steered.sendRatio, 255);
        allow(100);
        EXPECT_EQ(steered.kbps, 100u);
    }
}

TEST_F(Optimizer, AnEncoderThatOvershootsIsReducedUntilItRecovers) {
    start(SendCodecType::H264Svc, Vga, 100);
    optimizer.EnableBrSaveMode(false);
    for (int second = 0; second < 5; ++second) {
        encode(250, 36);
        optimizer.SetTargetRates(100, 0, 100);
    }
    EXPECT_EQ(steered.qpState, 8);
    EXPECT_EQ(steered.mode, BitrateMode::Minimal);

    for (int second = 0; second < 5; ++second) {
        encode(90, 26);
        optimizer.SetTargetRates(100, 0, 100);
    }
    EXPECT_EQ(steered.qpState, 0);
    EXPECT_EQ(steered.mode, BitrateMode::Full);
}

TEST_F(Optimizer, DropsTheFramesThatTheRateHasNoRoomFor) {
    start(SendCodecType::H264, Vga, 100);
    int encoded = 0;
    for (int frame = 0; frame < 300; ++frame) {
        clock.advance(100ms);
        if (!optimizer.ShouldDropFrame()) {
            optimizer.OnEncodedFrame(2500, false);
            ++encoded;
        }
    }
    EXPECT_NEAR(encoded, 150, 5);
}

TEST_F(Optimizer, ResizesAtMostEveryThreeSeconds) {
    start(SendCodecType::H264);
    allow(100);
    EXPECT_EQ(steered.size, (EncodeSize{320, 240}));
    allow(290, 3);
    EXPECT_EQ(steered.size, (EncodeSize{320, 240}));
    allow(290);
    EXPECT_EQ(steered.size, (EncodeSize{448, 336}));
    optimizer.EnableResolutionControl(false);
    EXPECT_EQ(optimizer.GetTargetLevel(20), Vga);
}

TEST_F(Optimizer, AWeakProcessorLimitsTheRateAndAsksCameraAndPeerForLess) {
    start(SendCodecType::H264);
    optimizer.EnableCpuControl(true);
    optimizer.SetCaptureSize({1280, 720});
    optimizer.OnDecodeLoad({160, 120}, 10);
    for (int frame = 0; frame < 20; ++frame, clock.advance(100ms))
        optimizer.OnIncomingFrame();
    optimizer.MeasureFrameRates();
    optimizer.SetEncodingData({SendCodecType::H264, 2000, 10, 15, 500, Vga});
    optimizer.ResetEncodeSize({32, 24}, 0);
    optimizer.MeasureFrameRates();

    allow(1000, 6);
    EXPECT_LT(steered.kbps, 200u);
    EXPECT_EQ(steered.frameRate, 5u);
    EXPECT_EQ(steered.captureReductions, 1);
    EXPECT_THAT(steered.tmmbrLimits, testing::ElementsAre(0.875f, 0.875f));
}

TEST_F(Optimizer, TheFixedRateModeGivesTheEncoderWhatItIsTold) {
    start(SendCodecType::H264);
    EXPECT_EQ(optimizer.OnReceivedTmmbr(300), 9u);
    EXPECT_TRUE(steered.fixedRate);
    allow(1900);
    EXPECT_EQ(steered.kbps, 1900u);
    EXPECT_EQ(steered.mode, BitrateMode::Save);
}

TEST_F(Optimizer, APictureThatHasExceededItsRateStandsForASecondAtMostWhenThatFalls) {
    start(SendCodecType::H264);
    allow(1000);
    EXPECT_FALSE(optimizer.ShouldDropFrame());
    optimizer.OnEncodedFrame(1'000'000, false);
    EXPECT_TRUE(optimizer.ShouldDropFrame());
    optimizer.OnReceivedTmmbr(50);
    clock.advance(1s);
    EXPECT_FALSE(optimizer.ShouldDropFrame());
}

TEST_F(Optimizer, FrameRateAndSizeCatchUpWithAFixedRateThatNoLongerChanges) {
    start(SendCodecType::H264Svc);
    optimizer.EnableFrameDropper(false);
    optimizer.MeasureFrameRates();
    optimizer.OnReceivedTmmbr(100);
    allow(100);
    // Too soon for another resize, and before the camera has started.
    allow(1900);
    ASSERT_EQ(steered.size, (EncodeSize{320, 240}));
    ASSERT_EQ(steered.frameRate, 1u);

    for (int second = 0; second < 4; ++second) {
        encode(1900, 30);
        optimizer.MeasureFrameRates();
    }
    EXPECT_EQ(steered.size, Vga);
    EXPECT_EQ(steered.frameRate, 10u);
    EXPECT_EQ(steered.kbps, 1900u);
}

} // namespace
} // namespace qivmme
