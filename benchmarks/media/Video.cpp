// 640x360 at 30 frames a second and 600 kbit/s from a capture through two channels and UDP on loopback to a view, and
// the same pictures through the codec alone. The scene is a drawn portrait with a sensor's grain.
#include "benchmarks/media/Measures.h"

#include "benchmarks/support/Report.h"
#include "rtc/media/devices/video/portrait/Portrait.h"
#include "rtc/media/video/codecs/Codecs.h"
#include "tests/rtc/media/video/support/Station.h"
#include "tests/rtc/media/video/support/VideoSamples.h"
#include "tests/support/Program.h"

#include <ctime>
#include <stdexcept>
#include <thread>

namespace {

using namespace bench;
using namespace qivmme;
using Film = std::vector<I420Frame>;

constexpr int Width = 640;
constexpr int Height = 360;
constexpr int FrameRate = 30;
constexpr uint32_t Kbps = 600;
constexpr int Seconds = 10;

struct Outcome {
    Film shown;
    std::vector<double> delaysMs;
    double cpuPercent = 0;
    size_t bytes = 0;
};

/// Calls `take` for each picture at the camera's pace, and gives the processor time used meanwhile, in % of a core.
template <class Take>
double play(const Film& film, Take take) {
    const auto start = std::chrono::steady_clock::now();
    const std::clock_t cpuBefore = std::clock();
    for (size_t i = 0; i < film.size(); ++i) {
        take(i);
        std::this_thread::sleep_until(start + std::chrono::microseconds((i + 1) * 1'000'000 / FrameRate));
    }
    return 100.0 * double(std::clock() - cpuBefore) / CLOCKS_PER_SEC / Seconds;
}

Outcome throughCodec(const Film& film) {
    const Coding& coding = *codingOf(VideoCodecType::H264);
    const auto encoder = coding.makeEncoder({Width, Height}, {Kbps * 1000, FrameRate});
    const auto decoder = coding.makeDecoder();
    Outcome outcome;
    outcome.cpuPercent = play(film, [&](size_t i) {
        const Stopwatch watch;
        const rtc::Bytes data = coding.join(encoder->encode(film[i], false).value().units);
        outcome.shown.push_back(decoder->decode(data).value());
        outcome.delaysMs.push_back(watch.milliseconds());
        outcome.bytes += data.size();
    });
    return outcome;
}

Outcome throughEngine(const Film& film) {
    const auto engine = VideoEngine::Create();
    const Stopwatch watch;
    std::vector<double> fedMs(film.size());
    Outcome outcome;
    {
        support::Station viewer(*engine, "viewer", support::plainCodec(Width, Height, Kbps));
        support::Station sender(*engine, "sender", support::plainCodec(Width, Height, Kbps));
        const uint16_t port = support::freeUdpPortPair();
        engine->network().SetLocalReceiver(viewer.channel, port, port + 1, "127.0.0.1");
        engine->network().SetSendDestination(sender.channel, "127.0.0.1", port, port + 1);
        viewer.setViewer([&](const I420Frame& picture) {
            outcome.delaysMs.push_back(watch.milliseconds());
            outcome.shown.push_back(picture);
        });
        outcome.cpuPercent = play(film, [&](size_t i) {
            fedMs[i] = watch.milliseconds();
            sender.feed(film[i]);
        });
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        VideoDataCounters counters;
        engine->rtpRtcp().GetRTPStatistics(sender.channel, counters);
        outcome.bytes = counters.bytesSent;
    }
    // Each picture shown is the one most like it among the next few, since a busy machine makes the encoder skip some.
    Film shown(film.size());
    size_t source = 0;
    for (size_t i = 0; i < outcome.shown.size() && source < film.size(); ++i, ++source) {
        const size_t first = source;
        for (size_t other = first + 1; other <= std::min(first + film.size() - outcome.shown.size(), film.size() - 1);
             ++other)
            if (fedMs[other] < outcome.delaysMs[i] &&
                support::psnr(outcome.shown[i], film[other]) > support::psnr(outcome.shown[i], film[source]))
                source = other;
        shown[source] = outcome.shown[i];
        outcome.delaysMs[i] -= fedMs[source];
    }
    outcome.shown = std::move(shown);
    return outcome;
}

void reportAll(const std::string& prefix, const Film& film, const Outcome& outcome) {
    double psnrSum = 0;
    int frames = 0;
    for (size_t i = 0; i < film.size(); ++i) {
        psnrSum += support::psnr(film[i], outcome.shown[i]);
        frames += static_cast<bool>(outcome.shown[i]);
    }
    if (frames == 0)
        throw std::runtime_error("no picture came through");
    report(prefix + "delay_p50", percentile(outcome.delaysMs, 0.5), "ms", atMost(10));
    report(prefix + "delay_p99", percentile(outcome.delaysMs, 0.99), "ms", atMost(1000 / FrameRate));
    report(prefix + "cpu", outcome.cpuPercent, "%", atMost(20));
    report(prefix + "psnr", psnrSum / frames, "dB", atLeast(40));
    report(prefix + "rate", double(outcome.bytes) * 8 / 1000 / Seconds, "kbit/s", atMost(1.1 * Kbps));
    report(prefix + "frames", double(frames) / Seconds, "1/s", atLeast(FrameRate - 1));
}

} // namespace

void measureVideo() {
    const Portrait portrait("Ann", Width, Height);
    Film film;
    for (unsigned i = 0; i < Seconds * FrameRate; ++i)
        film.push_back(support::grainy(portrait.frameAt(double(i) / FrameRate), i));
    reportAll("media.video.", film, throughEngine(film));
    reportAll("media.video.codec_alone.", film, throughCodec(film));
}
