// The voice engine: its delay and processor time in real time, and its jitter buffer and echo canceller in simulation.
#include "benchmarks/media/Measures.h"
#include "benchmarks/support/Report.h"
#include "rtc/media/devices/audio/MdlAudio.h"
#include "tests/rtc/media/audio/rig/EchoScene.h"
#include "tests/rtc/media/audio/rig/VoiceRig.h"
#include "tests/support/Program.h"

#include <algorithm>
#include <ctime>
#include <future>
#include <random>

namespace {

using namespace qivmme;
using namespace support;

constexpr size_t Second = audio::SampleRate;

/// For each half second: from the capture of a sound until it is played. The microphone hands a frame over when it has
/// ended and the speaker takes one before it begins, so there is a frame more between them than their streams show.
std::vector<double> delaysMs(SoundSpan spoken, SoundSpan played) {
    std::vector<double> delays;
    for (size_t at = 0; at + Second <= std::min(spoken.size(), played.size()); at += Second / 2)
        if (const SoundSpan piece = spoken.subspan(at, Second / 2); levelDb(piece) > -35)
            delays.push_back(double(lagOf(played.subspan(at, Second), piece)) / audio::SamplesPerMs + audio::FrameMs);
    return delays;
}

/// Opus in packets of 20 ms, from one channel's socket to another's.
void measureCall() {
    const Sound spoken = speech(10);
    Sound played;
    played.reserve(2 * spoken.size());
    SoundSpan unspoken = spoken;
    std::promise<void> done;
    const auto speak = [&](std::span<int16_t> block) {
        audio::mixInto(block, unspoken);
        if (unspoken.size() == block.size())
            done.set_value();
        unspoken = unspoken.subspan(std::min(block.size(), unspoken.size()));
    };
    const TestSound devices(speak, [&](SoundSpan block) { audio::append(played, block); });
    Mdl_AudioInputStart(MdlAudioRemoteIo, 0, 0, false, false);
    Mdl_AudioOutputStart(MdlAudioRemoteIo, 0, 0);

    const auto engine = VoiceEngine::Create();
    VoEBase& base = engine->base();
    const bench::Stopwatch watch;
    const std::clock_t cpuAtStart = std::clock();
    base.Init();
    const int from = base.CreateChannel();
    const int to = base.CreateChannel();
    const uint16_t port = freeUdpPortPair();
    base.SetLocalReceiver(to, port, port + 1, "127.0.0.1");
    base.SetSendDestination(from, port, "127.0.0.1", {});
    engine->codec().SetSendCodec(from, {"opus", 116, 16000, 320, 1, 24000});
    base.StartReceive(to);
    base.StartPlayout(to);
    base.StartSend(from);
    done.get_future().wait();
    base.Terminate();

    const double cpuPercent = 100. * double(std::clock() - cpuAtStart) / CLOCKS_PER_SEC / watch.seconds();
    bench::report("media.audio.delay_p50", bench::percentile(delaysMs(spoken, played), 0.5), "ms");
    bench::report("media.audio.cpu", cpuPercent, "%");
}

/// The delay runs from a packet's sending to its playing; on a perfect network that is the wait for the next tick.
void measureJitter() {
    VoiceRig rig;
    const int to = rig.receiver(rig.sender(rig.listed("opus")));
    const Sound spoken = speech(120);
    const SoundSpan start = between(spoken, 0, 10);
    const double codingMs = bench::percentile(delaysMs(start, rig.speak(start)), 0.5) - audio::FrameMs;

    std::mt19937 random;
    rig.network = [&](rtc::ByteSpan) { return std::uniform_int_distribution(0, 100)(random); };
    rig.sent.clear();
    const Sound played = rig.speak(spoken);
    JitterStatistics counts;
    rig.engine().netEqStats().GetJitterStatistics(to, counts);
    bench::report("media.jitter.delay", bench::percentile(delaysMs(spoken, played), 0.5) - codingMs, "ms");
    bench::report("media.jitter.unplayed", 100. * double(counts.packetsDiscarded) / double(rig.sent.size()), "%");

    rig.network = [](rtc::ByteSpan) { return 0; };
    const auto bufferDelayMs = [&] {
        PlayoutPosition position;
        rig.engine().videoSync().GetPlayoutPosition(to, position);
        return position.delayMs;
    };
    double seconds = 0;
    for (; bufferDelayMs() > 15 && seconds < 60; seconds += 0.1)
        rig.speak(between(spoken, seconds, seconds + 0.1));
    bench::report("media.jitter.shrink", seconds, "s");
}

struct EchoResult {
    double after5sDb = 1000;
    double settledDb = 1000;
    double nearChangeDb = 0;
};

/// The worst of each over several delays. From the 30th second on the near end speaks too.
EchoResult cancelInRooms(double driftPpm) {
    const Sound played = speech(40);
    Sound near(30 * Second);
    audio::append(near, speech(10, 1));
    EchoResult worst;
    for (const int delayMs : {40, 100, 250, 500}) {
        Sound heard = EchoRoom{delayMs, driftPpm}.echoOf(played);
        audio::mixInto(heard, near);
        audio::MicrophoneProcessor processor;
        const Sound left = cancelEcho(processor, played, heard);
        const auto below = [&](SoundSpan original, double from, double to) {
            return levelDb(between(original, from, to)) - levelDb(between(left, from, to));
        };
        worst.after5sDb = std::min(worst.after5sDb, below(heard, 5, 10));
        worst.settledDb = std::min(worst.settledDb, below(heard, 20, 30));
        worst.nearChangeDb = std::max(worst.nearChangeDb, std::abs(below(near, 30, 40)));
    }
    return worst;
}

void measureEcho() {
    const EchoResult still = cancelInRooms(0);
    const EchoResult drifting = cancelInRooms(100);
    bench::report("media.echo.after_5s", still.after5sDb, "dB");
    bench::report("media.echo.settled", still.settledDb, "dB");
    bench::report("media.echo.with_drift", drifting.settledDb, "dB");
    bench::report("media.echo.near_change", std::max(still.nearChangeDb, drifting.nearChangeDb), "dB");
}

/// The microphone as a meeting has it, with noise reduction and gain control.
audio::MicrophoneProcessor meetingProcessor() {
    audio::MicrophoneProcessor processor;
    processor.settings().initialSuppression = 2;
    processor.settings().enhancer.setNoiseReduction(true, NsLevel::High);
    processor.settings().enhancer.setGainControl(true, AgcMode::Fixed);
    return processor;
}

/// The worst over several talkers and rooms.
void measureTalk() {
    constexpr double EchoDb = -12;
    const EchoRoom rooms[] = {
        {60, 0, EchoDb, 0}, {100, 0, EchoDb, 150}, {250, 40, EchoDb, 60}, {30, -60, EchoDb, 200}, {400, 0, EchoDb, 100},
    };
    EchoScene::Figures worst;
    int talker = 0;
    for (const EchoRoom& room : rooms) {
        const EchoScene scene(speech(65, talker), speech(33, talker + 1), room);
        ++talker;
        audio::MicrophoneProcessor processor = meetingProcessor();
        audio::MicrophoneProcessor processorWithoutEcho = meetingProcessor();
        worst.include(EchoScene::judge(scene.sentThrough(processor),
                                       cancelEcho(processorWithoutEcho, Sound(scene.near().size()), scene.near())));
    }
    bench::report("media.talk.echo.first_words", worst.firstWordsDb, "dBFS");
    bench::report("media.talk.echo.settled", worst.settledDb, "dBFS");
    bench::report("media.talk.echo.after_pause", worst.afterPauseDb, "dBFS");
    bench::report("media.talk.echo.after_jump", worst.afterJumpDb, "dBFS");
    bench::report("media.talk.echo.after_restart", worst.afterRestartDb, "dBFS");
    bench::report("media.talk.near_loss", worst.nearLossDb, "dB");
    bench::report("media.talk.both_loss", worst.bothTalkLossDb, "dB");
}

} // namespace

void measureAudio() {
    measureCall();
    measureJitter();
    measureEcho();
    measureTalk();
}
