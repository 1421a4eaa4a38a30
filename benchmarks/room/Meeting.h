#pragma once

#include "benchmarks/room/Ear.h"
#include "tests/rtc/client/support/SimulatedMeeting.h"

/// Of every link in these scenes.
inline constexpr int OneWayMs = 25;

/// A host, and a guest whose link is the bad one. Both speak, and watch each other's picture.
class Meeting {
public:
    explicit Meeting(bool withCameras = true, uint32_t lossSeed = 1);

    void setCameras(bool areOn);

    void run(std::chrono::milliseconds span, const peers::RoomLinkFaults& bothWays, bool isMeasured = false);
    void run(std::chrono::milliseconds span, const peers::RoomFaults& faults, bool isMeasured = false);
    void report(const std::string& line, double mostConcealed) const;

    support::TestClient& host() { return _host; }
    support::TestClient& guest() { return _guest; }
    const Ear& hostsEar() const { return _hostsEar; }
    const Ear& guestsEar() const { return _guestsEar; }

private:
    support::SimulatedMeeting _meeting;
    support::TestClient& _host = _meeting.join("host", true);
    support::TestClient& _guest = _meeting.join("guest", true);
    Ear _hostsEar{_host, "guest"};
    Ear _guestsEar{_guest, "host"};
};
