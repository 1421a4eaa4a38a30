// The voice engine: its delay and processor time in real time, and its jitter buffer in simulation.
#include "benchmarks/media/Measures.h"
#include "benchmarks/support/Report.h"
#include "rtc/media/devices/audio/MdlAudio.h"
#include "tests/rtc/media/audio/rig/EchoRoom.h"
#include "tests/rtc/media/audio/rig/VoiceRig.h"
#include "tests/support/Program.h"

#include <algorithm>
#include <ctime>
#include <future>
#include <random>
#include <thread>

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

} // namespace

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
    bench::report("media.audio.delay_p50", bench::percentile(delaysMs(spoken, played), 0.5), "ms", bench::atMost(45));
    bench::report("media.audio.cpu", cpuPercent, "%", bench::atMost(5));
}

/// What the engine costs while it has neither a channel nor a device, and how soon it then sees one that is opened.
void measureIdle() {
    using namespace std::chrono_literals;
    const auto engine = VoiceEngine::Create();
    engine->base().Init();
    const std::clock_t cpuAtStart = std::clock();
    std::this_thread::sleep_for(5s);
    bench::report("media.idle.cpu", 100. * double(std::clock() - cpuAtStart) / CLOCKS_PER_SEC / 5, "%",
                  bench::atMost(0.5));

    std::vector<double> waitsMs;
    for (int time = 0; time < 20; ++time) {
        std::this_thread::sleep_for(123ms);
        std::promise<void> captured;
        const TestSound devices(
            [&, isFirst = true](std::span<int16_t>) mutable {
                if (std::exchange(isFirst, false))
                    captured.set_value();
            },
            {});
        const bench::Stopwatch watch;
        Mdl_AudioInputStart(MdlAudioRemoteIo, 0, 0, false, false);
        captured.get_future().wait();
        waitsMs.push_back(watch.milliseconds());
    }
    bench::report("media.idle.first_block_p50", bench::percentile(waitsMs, 0.5), "ms", bench::atMost(5));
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
    bench::report("media.jitter.delay", bench::percentile(delaysMs(spoken, played), 0.5) - codingMs, "ms",
                  bench::atMost(110));
    bench::report("media.jitter.unplayed", 100. * double(counts.packetsDiscarded) / double(rig.sent.size()), "%",
                  bench::atMost(0.2));

    rig.network = [](rtc::ByteSpan) { return 0; };
    const auto bufferDelayMs = [&] {
        PlayoutPosition position;
        rig.engine().videoSync().GetPlayoutPosition(to, position);
        return position.delayMs;
    };
    double seconds = 0;
    for (; bufferDelayMs() > 15 && seconds < 60; seconds += 0.1)
        rig.speak(between(spoken, seconds, seconds + 0.1));
    bench::report("media.jitter.shrink", seconds, "s", bench::atMost(5));
}
