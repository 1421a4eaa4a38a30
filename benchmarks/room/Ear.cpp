#include "benchmarks/room/Ear.h"

#include "benchmarks/support/Report.h"
#include "rtc/media/audio/codecs/Opus.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "tests/support/sound/Sound.h"

#include <numeric>

using namespace qivmme::audio;

namespace {

constexpr int PacketMs = 60;

std::vector<rtc::Bytes> spokenPackets() {
    constexpr size_t PacketSamples = PacketMs * SamplesPerMs;
    const support::Sound speech = support::speech(18);
    const auto encoder = makeOpusEncoder();
    std::vector<rtc::Bytes> packets;
    for (size_t at = 0; at < speech.size(); at += PacketSamples)
        packets.push_back(encoder->encode(support::SoundSpan(speech).subspan(at, PacketSamples), {.bitRate = 16'000}));
    return packets;
}

} // namespace

Ear::Ear(support::TestClient& listener, const std::string& talker)
    : _startMs(rtc::monotonicMs()), _decoder(makeOpusDecoder()) {
    listener.streams.audio(talker)->onPacket = [this](int64_t sentMs) { receive(sentMs); };
}

void Ear::play(bool isMeasured) {
    const uint64_t concealedBefore = _buffer.statistics().concealedMs;
    _buffer.nextFrame();
    if (const auto position = _buffer.position(); position && isMeasured) {
        _delaysMs.push_back(double(rtc::monotonicMs() + FrameMs - _startMs - *position / SamplesPerMs));
        _concealedMs.push_back(double(_buffer.statistics().concealedMs - concealedBefore));
    }
}

void Ear::report(const std::string& line, double mostConcealed) const {
    bench::report(line + ".sound_delay", bench::percentile(_delaysMs, 0.5), "ms");
    bench::report(line + ".concealed", concealedPercent(), "%", bench::atMost(mostConcealed));
    constexpr size_t Minute = 60'000 / FrameMs;
    double worst = 0;
    for (size_t from = 0; from + Minute <= _concealedMs.size(); from += Minute)
        worst = std::max(worst, concealedPercent(from, Minute));
    bench::report(line + ".concealed_worst_minute", worst, "%");
}

double Ear::concealedPercent(size_t from, size_t frames) const {
    const auto first = _concealedMs.begin() + std::ptrdiff_t(from);
    return 100 * std::accumulate(first, first + std::ptrdiff_t(frames), 0.) / double(FrameMs * frames);
}

void Ear::receive(int64_t sentMs) {
    static const std::vector<rtc::Bytes> packets = spokenPackets();
    // A receiver of RTP takes each packet once.
    if (!_received.insert(sentMs).second)
        return;
    const int64_t spokenMs = sentMs - _startMs - PacketMs;
    _buffer.insert({.time = spokenMs * SamplesPerMs,
                    .decoder = _decoder,
                    .payload = packets[size_t(sentMs / PacketMs) % packets.size()],
                    .newest = *_received.rbegin() == sentMs});
}
