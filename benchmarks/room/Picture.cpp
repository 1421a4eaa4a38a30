#include "benchmarks/room/Picture.h"

#include "benchmarks/room/Eye.h"
#include "benchmarks/room/Film.h"
#include "benchmarks/room/Meeting.h"
#include "benchmarks/support/Processes.h"
#include "benchmarks/support/Report.h"

#include <algorithm>
#include <utility>

using namespace std::chrono_literals;
using support::TestClient;

namespace {

constexpr int Meetings = 1000;
constexpr auto Settling = 5s;
constexpr auto Tick = 10ms;
/// From here on one remembers a minute for its picture.
constexpr double FrozenPercent = 2;

/// The shares of a minute in which the guest's picture and that of the host stand, in percent.
std::array<double, 2> frozenShares(const Film& film, uint32_t lossSeed) {
    support::SimulatedMeeting meeting({}, lossSeed);
    const peers::RoomLinkFaults lossy{.loss = 0.2, .delayMs = OneWayMs};
    meeting.server.setFaults("guest", {.up = lossy, .down = lossy});
    TestClient& host = meeting.join("host", true);
    TestClient& guest = meeting.join("guest", true);
    FilmCamera hostsCamera(film, *host.streams.video("host"));
    FilmCamera guestsCamera(film, *guest.streams.video("guest"));
    host.SubscribeVideos("r", {{"guest", 2, 14}});
    guest.SubscribeVideos("r", {{"host", 2, 14}});
    Eye hostsEye(host, "guest");
    Eye guestsEye(guest, "host");

    const auto run = [&](std::chrono::milliseconds span) {
        for (auto left = span; left.count() > 0; left -= Tick) {
            meeting.run(Tick);
            hostsEye.look();
            guestsEye.look();
        }
        const auto percent = double(span.count()) / 100;
        return std::array{hostsEye.takeFrozenMs() / percent, guestsEye.takeFrozenMs() / percent};
    };
    run(Settling);
    return run(1min);
}

} // namespace

void measurePicture() {
    const Film film;
    const auto shares =
        bench::onAllCores(Meetings, [&](int meeting) { return frozenShares(film, uint32_t(meeting + 1)); });
    for (const auto& [way, index] : {std::pair{"up", 0}, std::pair{"down", 1}}) {
        double worst = 0;
        int frozenMinutes = 0;
        for (const std::array<double, 2>& minute : shares) {
            worst = std::max(worst, minute[size_t(index)]);
            frozenMinutes += minute[size_t(index)] >= FrozenPercent;
        }
        const std::string line = std::string("room.loss20.") + way;
        bench::report(line + ".frozen_minutes", 100. * frozenMinutes / Meetings, "%", bench::atMost(5));
        bench::report(line + ".frozen_worst_minute", worst, "%", bench::atMost(6));
    }
}
