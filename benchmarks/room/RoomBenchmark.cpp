// The sound and the picture of a room over a bad link, in simulated time: two real room clients, the real room server,
// the real jitter buffer, and all of a video stream but its encoder and decoder. The sound's delays lack what the voice
// engine adds at both ends, which is about 30 ms.
#include "benchmarks/room/Meeting.h"
#include "benchmarks/room/Picture.h"
#include "benchmarks/room/SharedLink.h"
#include "benchmarks/room/SlowLinks.h"
#include "benchmarks/room/WeakLink.h"
#include "benchmarks/support/Report.h"

using namespace std::chrono_literals;

namespace {

/// Each minute begins on a link that has lost nothing until shortly before.
void measureLoss(int percent, double mostConcealed) {
    Meeting meeting;
    const peers::RoomLinkFaults lossy{.loss = percent / 100., .delayMs = OneWayMs};
    for (int round = 0; round < 20; ++round) {
        meeting.run(30s, {.delayMs = OneWayMs});
        meeting.run(5s, lossy);
        meeting.run(1min, lossy, /*isMeasured=*/true);
    }
    meeting.report("room.loss" + std::to_string(percent), mostConcealed);
}

void measureNarrow() {
    Meeting meeting;
    for (int round = 0; round < 10; ++round) {
        meeting.run(1min, {.delayMs = OneWayMs});
        meeting.run(20s, {.delayMs = OneWayMs, .rate = 200'000}, /*isMeasured=*/true);
    }
    meeting.report("room.narrow", 3.5);
}

/// Wi-Fi that looks for other networks every five seconds. The first two stalls can't be foreseen.
void measureStalls() {
    Meeting meeting;
    const peers::RoomLinkFaults stalling{.delayMs = OneWayMs, .stallMs = 150, .stallIntervalMs = 5003};
    meeting.run(12s, stalling);
    meeting.run(20min, stalling, /*isMeasured=*/true);
    meeting.report("room.stalls", 0.5);
}

/// Sound alone, after the guest has gone over to a network that loses packets and is farther from the server.
void measureFartherNetwork() {
    Meeting meeting(/*withCameras=*/false);
    meeting.run(1min, {.delayMs = OneWayMs});
    meeting.run(15s, {.loss = 0.1, .delayMs = OneWayMs + 70});
    meeting.run(5min, {.loss = 0.1, .delayMs = OneWayMs + 70}, /*isMeasured=*/true);
    meeting.report("room.farther", 0.4);
}

} // namespace

int main(int argc, char** argv) {
    return bench::runScenes(argc, argv,
                            {{"loss0", [] { measureLoss(0, 0.01); }},
                             {"loss5", [] { measureLoss(5, 0.2); }},
                             {"loss20", [] { measureLoss(20, 0.6); }},
                             {"narrow", measureNarrow},
                             {"shared", measureSharedLink},
                             {"weak", measureWeakLink},
                             {"stalls", measureStalls},
                             {"farther", measureFartherNetwork},
                             {"sound", measureSoundAlone},
                             {"picture", measurePicture}});
}
