#include "rtc/media/devices/video/portrait/Portrait.h"
#include "rtc/media/video/VideoLink.h"
#include "rtc/media/video/codecs/Codecs.h"
#include "rtc/media/video/send/LayeredEncoder.h"
#include "tests/rtc/media/video/support/VideoSamples.h"

#include <gtest/gtest.h>
#include <random>

namespace qivmme {
namespace {

using namespace support;

constexpr size_t Mtu = 1388;
constexpr int FrameMs = 33;

/// From pictures through encoder, RTP and decoder to pictures, on a driven clock. Every picture that comes out must be
/// bit for bit what a decoder makes of the same layer with nothing lost.
class Stream {
public:
    explicit Stream(const VideoCodec& codec)
        : settings{codingOf(codec.type), configuredLayers(codec), codec.svc.temporalLayers}, _codec(codec),
          _portrait("Ann", codec.width, codec.height) {
        for (auto& decoder : _truthDecoders)
            decoder = _coding.makeDecoder();
        near.sender.setCodec(codec);
        near.sender.setMtu(Mtu);
        far.receiver.setPayloadType(static_cast<uint8_t>(codec.payloadType), codec.type);
        far.receiver.setPayloadType(RedPayloadType, VideoCodecType::Red);
        far.receiver.setPayloadType(FecPayloadType, VideoCodecType::Ulpfec);
    }

    /// Gives how many pictures came out.
    int run(int frames, bool keyFrame = false) {
        const int before = _shownCount;
        settings.maxUnitLength = _coding.maxUnitLength(_codec, near.sender.maxPayload());
        for (int i = 0; i < frames; ++i) {
            _nowMs += FrameMs;
            I420Frame picture = grainy(_portrait.repeatableFrameAt(double(_nowMs) / 1000), unsigned(_nowMs));
            picture.captureTimeMs = _nowMs;
            for (const EncodedFrame& frame : _encoder.encode(picture, settings, keyFrame && i == 0).frames)
                send(frame);
            exchangeRtcp();
            decodeDue();
            wantedKeyFrame |= far.receiver.frames().needsKeyFrame(300, _nowMs);
        }
        return _shownCount - before;
    }

    LayeredEncoder::Settings settings;
    VideoRtp near;
    VideoRtp far;
    std::function<bool(const LayerInfo&)> passes = [](const LayerInfo&) { return true; };
    std::vector<EncodedFrame> sent;
    I420Frame shown;
    bool wantedKeyFrame = false;
    /// How long the decoder takes for a frame, and the age of the oldest frame that it has begun with.
    int decodingMs = 0;
    int oldestMs = 0;

private:
    void send(const EncodedFrame& frame) {
        const auto& decoder = _truthDecoders[size_t(frame.layer.spatialLayer)];
        const I420Frame truth = decoder->decode(_coding.join(frame.units)).value();
        _truth[{frame.timestamp(), truth.width()}] = truth;
        sent.push_back(frame);
        transmit(near.sender.packetise(frame, _nowMs));
    }

    void transmit(const std::vector<rtp::OutgoingPacket>& packets) {
        for (const auto& [packet, info] : packets) {
            EXPECT_LE(packet.bytes().size(), Mtu);
            if (passes(LayerInfo::fromWord(info)))
                if (const auto incoming = far.session.receiver().receive(packet.bytes(), _nowMs))
                    far.receiver.add(*incoming, _nowMs);
        }
    }

    void exchangeRtcp() {
        if (const auto report = near.session.pollRtcp(_nowMs))
            far.session.receiveRtcp(*report, _nowMs);
        if (const auto report = far.session.pollRtcp(_nowMs))
            transmit(near.session.receiveRtcp(*report, _nowMs).value().repetitions);
    }

    void decodeDue() {
        while (const auto due = _nowMs >= _busyUntilMs ? far.receiver.frames().take(_nowMs) : std::nullopt) {
            _busyUntilMs = _nowMs + decodingMs;
            oldestMs = std::max(oldestMs, int((uint32_t(_nowMs * 90) - due->frame.timestamp) / 90));
            shown = _decoder->decode(due->frame.data).value_or(I420Frame());
            ASSERT_TRUE(shown) << "the decoder refuses the frame at " << _nowMs;
            ASSERT_TRUE(std::ranges::equal(shown.bytes(), _truth[{due->frame.timestamp, shown.width()}].bytes()))
                << "the picture at " << _nowMs << " is damaged";
            ++_shownCount;
        }
    }

    const Coding& _coding = *settings.coding;
    const VideoCodec _codec;
    Portrait _portrait;
    /// Shortly before the time stamps wrap around.
    int64_t _nowMs = UINT32_MAX / 90 - 1000;
    int64_t _busyUntilMs = 0;
    LayeredEncoder _encoder;
    const std::unique_ptr<VideoDecoder> _decoder = _coding.makeDecoder();
    std::array<std::unique_ptr<VideoDecoder>, MaxSpatialLayers> _truthDecoders;
    std::map<std::pair<uint32_t, int>, I420Frame> _truth;
    int _shownCount = 0;
};

VideoCodec smallLayeredCodec() {
    VideoCodec codec = roomCodec(1);
    codec.width = 320;
    codec.height = 180;
    codec.maxFrameRate = 30;
    codec.startBitrate = 400;
    return codec;
}

/// Loses so many of a hundred packets, but not the first ones.
auto lossOf(unsigned percent, int fromLevel = BaseLevel) {
    return [=, random = std::minstd_rand(7), count = 0](const LayerInfo& layer) mutable {
        return ++count < 20 || layer.temporalLevel < fromLevel || random() % 100 >= percent;
    };
}

TEST(Stream, EachLayerOfARoomHasItsOwnRateAndLevels) {
    Stream stream(roomCodec());
    stream.run(120);
    struct Layer {
        size_t frames = 0;
        size_t bytes = 0;
        std::set<int> levels;
    };
    std::array<Layer, 3> layers;
    for (const EncodedFrame& frame : stream.sent) {
        Layer& layer = layers[size_t(frame.layer.spatialLayer)];
        EXPECT_EQ(frame.isKeyFrame(), layer.frames++ == 0);
        EXPECT_EQ(frame.layer.highestSpatialLayer, 2);
        layer.bytes += frame.size();
        layer.levels.insert(frame.layer.temporalLevel);
    }
    for (size_t i = 0; i < layers.size(); ++i) {
        const SpatialLayer plan = roomCodec().svc.layers[i];
        EXPECT_NEAR(double(layers[i].frames), plan.frameRate * 4, 2);
        EXPECT_NEAR(double(layers[i].bytes) * 8 / 4, plan.bitrateBps, plan.bitrateBps * 0.25);
        EXPECT_EQ(layers[i].levels, (i < 2 ? std::set{1, 2, 3, 7} : std::set{1, 3, 7, 15}));
    }
    EXPECT_EQ(stream.shown.width(), 640) << "a receiver that gets all layers shows the highest";
}

TEST(Stream, AForwarderMaySwitchLevelsAtAnyFrameAndLayersAtKeyFrames) {
    Stream stream(roomCodec());
    int layer = 2;
    int level = TopLevel;
    stream.passes = [&](const LayerInfo& info) {
        return info.spatialLayer == std::min(layer, info.highestSpatialLayer) && info.temporalLevel <= level;
    };
    EXPECT_EQ(stream.run(16), 16);
    level = 7;
    EXPECT_EQ(stream.run(16), 8);
    level = 1;
    EXPECT_EQ(stream.run(48), 6);
    level = TopLevel;
    EXPECT_EQ(stream.run(8), 8);
    EXPECT_EQ(stream.far.session.receiver().statistics()->cumulativeLost, 0u) << "a level left out is no loss";
    for (const int next : {1, 15, 3, 7, 1, 7, 15, 3, 15}) {
        level = next;
        stream.run(5);
    }

    layer = 0;
    stream.run(4, true);
    EXPECT_EQ(stream.shown.width(), 160);
    layer = 2;
    stream.run(4, true);
    EXPECT_EQ(stream.shown.width(), 640);
    stream.settings.levels = 0x000F0F;
    stream.run(4);
    EXPECT_EQ(stream.shown.width(), 320) << "the layer that is now the highest starts anew by itself";
    EXPECT_FALSE(stream.wantedKeyFrame);
}

TEST(Stream, TheSenderRaisesItsLevelOnlyWhereTheReceiverCanFollow) {
    Stream stream(smallLayeredCodec());
    stream.settings.levels = 1;
    EXPECT_EQ(stream.run(11), 2);
    stream.settings.levels = AllSendLevels;
    EXPECT_EQ(stream.run(5), 0);
    EXPECT_EQ(stream.run(8), 8);
    EXPECT_EQ(stream.far.session.receiver().statistics()->cumulativeLost, 0u);
}

TEST(Stream, LossAboveTheLowestLevelNeedsNoKeyFrame) {
    Stream stream(smallLayeredCodec());
    stream.passes = lossOf(15, BaseLevel + 1);
    EXPECT_GT(stream.run(240), 100);
    EXPECT_FALSE(stream.wantedKeyFrame);
}

TEST(Stream, ALostReferenceStopsThePictureUntilAKeyFrame) {
    struct Case {
        VideoCodec codec;
        int framesBefore;
    };
    for (const auto& [codec, framesBefore] : std::vector<Case>{{smallLayeredCodec(), 8},
                                                               {plainCodec(320, 180, 300), 8},
                                                               {vp8Codec(320, 180, 300), 8},
                                                               {h263Codec(352, 288, 300), 8},
                                                               {h263Codec(352, 288, 300), 1}}) {
        SCOPED_TRACE(codec.name + " " + std::to_string(framesBefore));
        Stream stream(codec);
        stream.run(framesBefore);
        bool lost = true;
        stream.passes = [&](const LayerInfo&) { return !lost; };
        stream.run(1);
        lost = false;
        EXPECT_EQ(stream.run(5), 0);
        EXPECT_FALSE(stream.wantedKeyFrame) << "a repair may still come";
        EXPECT_EQ(stream.run(30), 0);
        EXPECT_TRUE(stream.wantedKeyFrame);
        EXPECT_EQ(stream.run(5, true), 5);
    }
}

TEST(Stream, ASlowDecoderSkipsAheadAndAsksForAKeyFrameOnlyIfItMust) {
    struct Case {
        VideoCodec codec;
        int decodingMs;
        bool needsKeyFrames;
        int oldestMs;
    };
    for (const Case& each : std::vector<Case>{{smallLayeredCodec(), 3 * FrameMs, false, 400},
                                              {smallLayeredCodec(), 12 * FrameMs, true, 1100},
                                              {plainCodec(320, 180, 300), 3 * FrameMs, true, 1100}}) {
        SCOPED_TRACE(each.codec.name + " " + std::to_string(each.decodingMs));
        Stream stream(each.codec);
        stream.decodingMs = each.decodingMs;
        constexpr int Frames = 180;
        int shown = 0;
        int keyFrames = 0;
        for (int frame = 0; frame < Frames; ++frame) {
            const bool keyFrame = std::exchange(stream.wantedKeyFrame, false);
            keyFrames += keyFrame;
            shown += stream.run(1, keyFrame);
        }
        EXPECT_LE(stream.oldestMs, each.oldestMs);
        EXPECT_EQ(keyFrames > 0, each.needsKeyFrames);
        EXPECT_GE(shown, Frames * FrameMs / each.decodingMs * 9 / 10);
    }
}

TEST(Stream, LossIsRepaired) {
    struct Case {
        const char* name;
        VideoCodec codec;
        bool nack;
        std::optional<uint8_t> rtx;
        uint8_t fecFactor;
        unsigned lossPercent;
        int shownOf150;
    };
    const VideoCodec plain = plainCodec(320, 180, 600);
    for (const Case& each : std::vector<Case>{{"NACK", plain, true, {}, 0, 10, 140},
                                              {"RTX", plain, true, 97, 0, 10, 140},
                                              {"FEC", plain, false, {}, 255, 2, 145},
                                              {"FEC and RTX", plain, true, 97, 60, 10, 140},
                                              {"VP8 with NACK", vp8Codec(320, 180, 600), true, {}, 0, 10, 140},
                                              {"VP8 with FEC", vp8Codec(320, 180, 600), false, {}, 255, 2, 145},
                                              {"H.263 with NACK", h263Codec(352, 288, 600), true, {}, 0, 5, 140},
                                              {"H.263 with FEC", h263Codec(352, 288, 600), false, {}, 255, 2, 145},
                                              {"layered FEC", smallLayeredCodec(), false, {}, 255, 4, 110}}) {
        SCOPED_TRACE(each.name);
        Stream stream(each.codec);
        for (VideoRtp* end : {&stream.near, &stream.far}) {
            end->session.setNack(each.nack);
            end->session.setRtx(each.rtx);
        }
        if (each.fecFactor > 0)
            stream.near.sender.setFec({{RedPayloadType, FecPayloadType}});
        stream.near.sender.setFixedFactor(each.fecFactor);
        stream.passes = lossOf(each.lossPercent);
        EXPECT_GE(stream.run(150), each.shownOf150);
        EXPECT_FALSE(stream.wantedKeyFrame);
    }
}

TEST(Stream, SingleUnitPacketisationNeverFragments) {
    VideoCodec codec = plainCodec(640, 360, 1500);
    codec.h264.singleNalUnits = true;
    Stream stream(codec);
    EXPECT_EQ(stream.run(10), 10);
    for (const EncodedFrame& frame : stream.sent)
        for (const rtc::Bytes& unit : frame.units)
            EXPECT_LE(unit.size(), stream.settings.maxUnitLength);
}

TEST(Stream, AnH263RowThatIsLongerThanAPacketIsCutAtABlock) {
    Stream stream(h263Codec(352, 288, 3000));
    // A block can't be cut, and one that is full of the stamp's edges takes up to 400 bytes.
    stream.near.sender.setMtu(600);
    EXPECT_EQ(stream.run(10), 10);
    const auto beginsWithinARow = [](const rtc::Bytes& payload) { return (payload[0] & 0x80) != 0; };
    bool cutWithinARow = false;
    for (const EncodedFrame& frame : stream.sent) {
        cutWithinARow |= std::ranges::any_of(frame.units, beginsWithinARow);
        for (const rtc::Bytes& unit : frame.units)
            EXPECT_LE(unit.size(), stream.settings.maxUnitLength);
    }
    EXPECT_TRUE(cutWithinARow);
}

TEST(FrameBuffer, WhatNeverMakesAFrameIsBoundedAndForgotten) {
    FrameBuffer buffer;
    for (uint16_t i = 0; i < 10'000; ++i)
        buffer.add(
            {.sequence = i, .timestamp = i / 3u * 90, .codec = VideoCodecType::H264, .payload = {0x7C, 0x01, 0xFF}}, 0);
    EXPECT_LE(buffer.packetCount(), FrameBuffer::MaxPackets);
    EXPECT_FALSE(buffer.take(FrameBuffer::MaxAgeMs + 1));
    EXPECT_EQ(buffer.packetCount(), 0u);
}

TEST(PlayoutClock, WaitsForTheUsualJitterAndNoLongerOnceItHasGone) {
    PlayoutClock clock;
    int64_t captureMs = 0;
    const auto delayAfter = [&](int jitterMs) {
        for (int i = 0; i < 100; ++i, captureMs += FrameMs)
            clock.schedule(captureMs, captureMs + 5000 + i % 2 * jitterMs);
        return clock.schedule(captureMs, captureMs + 5000) - captureMs - 5000;
    };
    EXPECT_EQ(delayAfter(0), 0);
    EXPECT_EQ(delayAfter(30), 30);
    EXPECT_EQ(delayAfter(900), PlayoutClock::MaxWaitMs);
    EXPECT_EQ(delayAfter(0), 0);
}

TEST(PlayoutClock, WaitsForRepairsWhileTheyAreManyButNotLong) {
    PlayoutClock clock;
    int64_t captureMs = 0;
    const auto delayWith = [&](int everyNth, int repairMs) {
        for (int i = 0; i < 600; ++i, captureMs += FrameMs) {
            clock.schedule(captureMs, captureMs + 5000);
            if (i % everyNth == 0)
                clock.addRepair(captureMs - repairMs, captureMs + 5000);
        }
        return clock.schedule(captureMs, captureMs + 5000) - captureMs - 5000;
    };
    EXPECT_EQ(delayWith(100, 80), 0);
    EXPECT_EQ(delayWith(20, 80), 80);
    EXPECT_EQ(delayWith(20, 400), PlayoutClock::MaxRepairWaitMs);
    EXPECT_EQ(delayWith(100, 80), 0);
}

} // namespace
} // namespace qivmme
