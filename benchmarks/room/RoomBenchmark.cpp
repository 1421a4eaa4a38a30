// The sound of a room over a bad link, in simulated time: two real room clients, the real room server and the real
// jitter buffer. The delays lack what the voice engine adds at both ends, which is about 30 ms.
#include "benchmarks/support/Report.h"
#include "rtc/media/audio/codecs/Opus.h"
#include "rtc/media/audio/jitter/JitterBuffer.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "tests/rtc/client/support/SimulatedMeeting.h"
#include "tests/support/sound/Sound.h"

#include <numeric>
#include <set>

using namespace std::chrono_literals;
using namespace qivmme::audio;
using support::TestClient;

namespace {

constexpr int PacketMs = 60;
constexpr int OneWayMs = 25;

std::vector<rtc::Bytes> spokenPackets() {
    constexpr size_t PacketSamples = PacketMs * SamplesPerMs;
    const support::Sound speech = support::speech(18);
    const auto encoder = makeOpusEncoder();
    std::vector<rtc::Bytes> packets;
    for (size_t at = 0; at < speech.size(); at += PacketSamples)
        packets.push_back(encoder->encode(support::SoundSpan(speech).subspan(at, PacketSamples), {.bitRate = 16'000}));
    return packets;
}

/// Plays what one member hears of the other.
class Ear {
public:
    Ear(TestClient& listener, const std::string& talker) {
        listener.streams.audio(talker)->onPacket = [this](int64_t sentMs) { receive(sentMs); };
    }

    void play(bool isMeasured) {
        const uint64_t concealedBefore = _buffer.statistics().concealedMs;
        _buffer.nextFrame();
        if (const auto position = _buffer.position(); position && isMeasured) {
            _delaysMs.push_back(double(rtc::monotonicMs() + FrameMs - _startMs - *position / SamplesPerMs));
            _concealedMs.push_back(double(_buffer.statistics().concealedMs - concealedBefore));
        }
    }

    void report(const std::string& line) const {
        bench::report(line + ".sound_delay", bench::percentile(_delaysMs, 0.5), "ms");
        bench::report(line + ".concealed", concealedPercent(0, _concealedMs.size()), "%");
        constexpr size_t Minute = 60'000 / FrameMs;
        double worst = 0;
        for (size_t from = 0; from + Minute <= _concealedMs.size(); from += Minute)
            worst = std::max(worst, concealedPercent(from, Minute));
        bench::report(line + ".concealed_worst_minute", worst, "%");
    }

private:
    double concealedPercent(size_t from, size_t frames) const {
        const auto first = _concealedMs.begin() + std::ptrdiff_t(from);
        return 100 * std::accumulate(first, first + std::ptrdiff_t(frames), 0.) / double(FrameMs * frames);
    }

    void receive(int64_t sentMs) {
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

    const int64_t _startMs = rtc::monotonicMs();
    const std::shared_ptr<Decoder> _decoder = makeOpusDecoder();
    JitterBuffer _buffer;
    std::set<int64_t> _received;
    // For each frame.
    std::vector<double> _delaysMs;
    std::vector<double> _concealedMs;
};

/// A host, and a guest whose link is the bad one. Both speak and send their picture.
class Meeting {
public:
    Meeting() {
        _host.SubscribeVideos("r", {{"guest", 2, 14}});
        _guest.SubscribeVideos("r", {{"host", 2, 14}});
    }

    void run(std::chrono::milliseconds span, const peers::RoomLinkFaults& faults, bool isMeasured = false) {
        _meeting.server.setFaults("guest", {.up = faults, .down = faults});
        for (; span.count() > 0; span -= 10ms) {
            _meeting.run(10ms);
            _hostsEar.play(isMeasured);
            _guestsEar.play(isMeasured);
        }
    }

    void report(const std::string& line) const {
        _hostsEar.report(line + ".up");
        _guestsEar.report(line + ".down");
    }

private:
    support::SimulatedMeeting _meeting;
    TestClient& _host = _meeting.join("host", true);
    TestClient& _guest = _meeting.join("guest", true);
    Ear _hostsEar{_host, "guest"};
    Ear _guestsEar{_guest, "host"};
};

/// Each minute begins on a link that has lost nothing until shortly before.
void measureLoss(int percent) {
    Meeting meeting;
    const peers::RoomLinkFaults lossy{.loss = percent / 100., .delayMs = OneWayMs};
    for (int round = 0; round < 20; ++round) {
        meeting.run(30s, {.delayMs = OneWayMs});
        meeting.run(5s, lossy);
        meeting.run(1min, lossy, /*isMeasured=*/true);
    }
    meeting.report("room.loss" + std::to_string(percent));
}

void measureNarrow() {
    Meeting meeting;
    for (int round = 0; round < 10; ++round) {
        meeting.run(1min, {.delayMs = OneWayMs});
        meeting.run(20s, {.delayMs = OneWayMs, .rate = 200'000}, /*isMeasured=*/true);
    }
    meeting.report("room.narrow");
}

} // namespace

int main() {
    for (const int percent : {0, 5, 20})
        measureLoss(percent);
    measureNarrow();
}
