#include "benchmarks/room/SlowLinks.h"

#include "benchmarks/room/Meeting.h"

using namespace std::chrono_literals;

namespace {

/// Only one in many has any sound made up.
constexpr int Rounds = 100;
constexpr double MostConcealed = 0.3;

std::string lineOf(const peers::RoomLinkFaults& slow) {
    return "room.sound" + std::to_string(slow.rate / 1000);
}

void measureAfterLoss(const peers::RoomLinkFaults& slow) {
    peers::RoomLinkFaults lossy = slow;
    lossy.loss = 0.15;
    Meeting meeting(/*withCameras=*/false);
    for (int round = 0; round < Rounds; ++round) {
        meeting.run(15s, lossy);
        meeting.run(10s, slow);
        meeting.run(1min, slow, /*isMeasured=*/true);
    }
    meeting.report(lineOf(slow) + ".after_loss", MostConcealed);
}

void measureAfterCameras(const peers::RoomLinkFaults& slow) {
    Meeting meeting;
    for (int round = 0; round < Rounds; ++round) {
        meeting.setCameras(true);
        meeting.run(30s, slow);
        meeting.setCameras(false);
        meeting.run(10s, slow);
        meeting.run(1min, slow, /*isMeasured=*/true);
    }
    meeting.report(lineOf(slow) + ".after_cameras", MostConcealed);
}

} // namespace

void measureSoundAlone() {
    for (const uint32_t kbps : {36, 52, 68}) {
        const peers::RoomLinkFaults slow{.delayMs = OneWayMs, .rate = kbps * 1000};
        measureAfterLoss(slow);
        measureAfterCameras(slow);
    }
}
