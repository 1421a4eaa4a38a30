#include "benchmarks/room/Meeting.h"

using namespace std::chrono_literals;

Meeting::Meeting(bool withCameras, uint32_t lossSeed) : _meeting({}, lossSeed) {
    setCameras(withCameras);
    _host.SubscribeVideos("r", {{"guest", 2, 14}});
    _guest.SubscribeVideos("r", {{"host", 2, 14}});
}

void Meeting::setCameras(bool areOn) {
    for (support::TestClient* const client : {&_host, &_guest})
        client->SetActors("r", false, {}, areOn ? "VyxActorStates:12" : "VyxActorStates:8");
    _meeting.settle();
}

void Meeting::run(std::chrono::milliseconds span, const peers::RoomLinkFaults& bothWays, bool isMeasured) {
    run(span, peers::RoomFaults{.up = bothWays, .down = bothWays}, isMeasured);
}

void Meeting::run(std::chrono::milliseconds span, const peers::RoomFaults& faults, bool isMeasured) {
    _meeting.server.setFaults("guest", faults);
    for (; span.count() > 0; span -= 10ms) {
        _meeting.run(10ms);
        _hostsEar.play(isMeasured);
        _guestsEar.play(isMeasured);
    }
}

void Meeting::report(const std::string& line, double mostConcealed) const {
    _hostsEar.report(line + ".up", mostConcealed);
    _guestsEar.report(line + ".down", mostConcealed);
}
