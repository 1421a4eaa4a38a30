#include "rtc/media/audio/jitter/JitterBuffer.h"
#include "rtc/media/audio/codecs/Waveform.h"
#include "tests/support/sound/Sound.h"

#include <cmath>
#include <gmock/gmock.h>
#include <random>

namespace {

using namespace qivmme;
using namespace support;

using audio::JitterBuffer;
using audio::SamplesPerMs;

/// Sends linear packets of 20 ms, so that whatever the buffer does to the sound shows.
class Jitter : public testing::Test {
protected:
    Sound run(SoundSpan sound, const std::function<std::optional<double>()>& delayMs) {
        Sound played;
        for (; sound.size() >= packetSamples; sound = sound.subspan(packetSamples), time += packetSamples) {
            if (const auto delay = delayMs())
                underWay.emplace(nowMs + *delay,
                                 JitterBuffer::Packet{time, decoder, encoder->encode(sound.first(packetSamples), {})});
            for (size_t frame = 0; frame < packetSamples / audio::FrameSamples; ++frame, nowMs += audio::FrameMs) {
                while (!underWay.empty() && underWay.begin()->first <= nowMs)
                    deliver(std::move(underWay.extract(underWay.begin()).mapped()));
                audio::append(played, buffer.nextFrame());
            }
        }
        return played;
    }

    void deliver(JitterBuffer::Packet packet) {
        packet.newest = !newestTime || packet.time > *newestTime;
        if (packet.newest)
            newestTime = packet.time;
        buffer.insert(std::move(packet));
    }

    static std::optional<double> atOnce() { return 0; }

    size_t packetSamples = 20 * SamplesPerMs;
    JitterBuffer buffer;
    const std::unique_ptr<audio::Encoder> encoder = makeSampleEncoder(audio::SampleCoding::Linear16BigEndian, 16000);
    const std::shared_ptr<audio::Decoder> decoder = makeSampleDecoder(audio::SampleCoding::Linear16BigEndian, 16000);
    std::multimap<double, JitterBuffer::Packet> underWay;
    std::optional<int64_t> newestTime;
    int64_t time = 0;
    double nowMs = 0;
    std::mt19937 random;
};

TEST_F(Jitter, AddsNothingToAnEvenStream) {
    const Sound talk = speech(2);
    EXPECT_EQ(run(talk, atOnce), talk);
}

TEST_F(Jitter, GrowsWithTheJitterAndShrinksAfterItWithoutLosingSpeech) {
    const Sound talk = speech(10);
    const auto jittery = [this] { return std::uniform_real_distribution(0., 100.)(random); };
    run(talk, jittery);
    const JitterStatistics settled = buffer.statistics();
    EXPECT_GT(likeness(run(talk, jittery), talk), 0.9);
    EXPECT_NEAR(buffer.delayMs(), 100, 15);
    EXPECT_LE(buffer.statistics().concealedMs - settled.concealedMs, 40u);

    EXPECT_GT(likeness(run(SoundSpan(talk).first(5 * audio::SampleRate), atOnce), talk), 0.8);
    EXPECT_LE(buffer.delayMs(), 15);
    EXPECT_LE(buffer.statistics().packetsDiscarded - settled.packetsDiscarded, 2u);
}

TEST_F(Jitter, StaysAheadOfAQueueThatGrowsInSteps) {
    const Sound talk = speech(2);
    int packets = 0;
    const auto growing = [&] { return packets++ / 20 * 20; };
    run(talk, growing);
    const uint64_t atFirst = buffer.statistics().concealedMs;
    run(talk, growing);
    EXPECT_LE(buffer.statistics().concealedMs - atFirst, 30u) << "of the 100 ms that the queue has grown";
    EXPECT_LE(buffer.delayMs(), 180 + 55);
}

TEST_F(Jitter, ChangesPaceWithoutChangingPitchOrClicking) {
    const Sound note = tone(200, 2);
    run(note, atOnce);
    for (const int delayMs : {120, 0}) {
        buffer.setMinimumDelayMs(delayMs);
        const Sound played = run(note, atOnce);
        EXPECT_NEAR(buffer.delayMs(), delayMs, 15);
        EXPECT_GT(shareAt(played, 200), 0.98);
    }
}

TEST_F(Jitter, LossAloneAddsNoDelay) {
    const Sound talk = speech(6);
    const Sound played = run(talk, [this] { return random() % 10 == 0 ? std::nullopt : atOnce(); });
    EXPECT_GT(likeness(played, talk), 0.8);
    EXPECT_EQ(lagOf(played, talk), 0);
}

TEST_F(Jitter, WaitsForRepairsOnlyWhereManyPacketsNeedOne) {
    const Sound talk = speech(10);
    const auto delayWithRepairOf = [&](int everyNth) {
        run(talk, [&, packets = 0]() mutable { return ++packets % everyNth == 0 ? 80. : 0.; });
        return buffer.delayMs();
    };
    EXPECT_LE(delayWithRepairOf(200), 15);
    EXPECT_NEAR(delayWithRepairOf(20), 80, 15);
}

TEST_F(Jitter, WaitsSteadilyForCopiesOfWhatIsLostNowAndThen) {
    const Sound talk = speech(20);
    const auto oftenCopied = [this] { return random() % 60 == 0 ? 40. : 0.; };
    run(talk, oftenCopied);
    const uint64_t atFirst = buffer.statistics().concealedMs;
    for (int round = 0; round < 5; ++round)
        run(talk, oftenCopied);
    EXPECT_LE(buffer.statistics().concealedMs - atFirst, 400u) << "of the 3,300 ms by which packets came late";
    EXPECT_LE(buffer.delayMs(), 55);
}

TEST_F(Jitter, OnePacketThatIsHeldUpNowAndThenIsNoQueue) {
    packetSamples = 60 * SamplesPerMs;
    run(speech(10), [packets = 0]() mutable { return ++packets % 50 == 0 ? 55. : 0.; });
    EXPECT_LE(buffer.delayMs(), 35);
}

TEST_F(Jitter, WaitsForStallsThatComeAgainWithinHalfAMinute) {
    packetSamples = 60 * SamplesPerMs;
    const Sound talk = speech(12);
    const auto stallingEvery = [this](double intervalMs) {
        return [=, this] { return std::max(150 - std::fmod(nowMs, intervalMs), 0.); };
    };
    for (const double intervalMs : {5003, 25'000}) {
        uint64_t atFirst = 0;
        for (int round = -5; round < 8; ++round) {
            run(talk, stallingEvery(intervalMs));
            EXPECT_LE(buffer.delayMs(), 125);
            if (round < 0)
                atFirst = buffer.statistics().concealedMs;
        }
        const double stalledMs = 8 * 12'000 / intervalMs * 150;
        EXPECT_LE(double(buffer.statistics().concealedMs - atFirst), stalledMs / 5) << intervalMs;
    }

    for (int round = 0; round < 8; ++round)
        run(talk, stallingEvery(40'000));
    EXPECT_LE(buffer.delayMs(), 15);
}

TEST_F(Jitter, AVoicedSoundGoesOnThroughALoss) {
    int packets = 0;
    const Sound played = run(tone(130, 1), [&] { return ++packets % 5 == 0 ? std::nullopt : atOnce(); });
    EXPECT_GT(shareAt(played, 130), 0.98);
}

TEST_F(Jitter, CatchesUpAfterTheNetworkHasStalled) {
    const Sound talk = speech(6);
    run(talk, atOnce);
    for (const double stallMs : {400, 2000, 5000}) {
        run(talk, [&, end = nowMs + stallMs] { return std::max(end - nowMs, 0.); });
        run(talk, atOnce);
        EXPECT_LE(lagOf(run(talk, atOnce), talk), 15 * SamplesPerMs) << stallMs;
    }
}

TEST_F(Jitter, FollowsTimeStampsThatJump) {
    const Sound talk = speech(6);
    run(talk, atOnce);
    for (const int jumpMs : {60'000, -60'000, 1500, -1500}) {
        time += jumpMs * SamplesPerMs;
        newestTime.reset();
        EXPECT_GT(likeness(run(talk, atOnce), talk), 0.6) << jumpMs;
        EXPECT_LE(lagOf(run(talk, atOnce), talk), 15 * SamplesPerMs) << jumpMs;
    }
}

TEST_F(Jitter, HoldsABoundedNumberOfPackets) {
    buffer.setCapacity(10);
    for (int i = 0; i < 100; ++i)
        buffer.insert({i * int64_t(packetSamples), decoder, rtc::Bytes(2 * packetSamples)});
    EXPECT_EQ(buffer.statistics().bufferedMs, 200);
}

} // namespace
