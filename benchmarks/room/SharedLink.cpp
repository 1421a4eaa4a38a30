#include "benchmarks/room/SharedLink.h"

#include "benchmarks/room/Eye.h"
#include "benchmarks/room/Film.h"
#include "benchmarks/room/Meeting.h"
#include "benchmarks/support/Report.h"

#include <utility>

using namespace std::chrono_literals;
using support::TestClient;

namespace {

constexpr int Rounds = 20;
constexpr auto Transfer = 20s;
constexpr auto Tick = 10ms;
/// The goals, in percent. The figures vary from run to run by a quarter.
constexpr double MostConcealed = 9;
constexpr double MostFrozen = 50;
constexpr double Percent = Rounds * std::chrono::milliseconds(Transfer).count() / 100.;

/// One member's picture, as the other sees it.
class Picture {
public:
    Picture(const Film& film, TestClient& sender, TestClient& viewer)
        : _stream(*sender.streams.video(sender.id)), _camera(film, _stream), _eye(viewer, sender.id) {}

    void look(bool isMeasured) {
        _eye.look();
        const bool wasLarge = std::exchange(_isLarge, _stream.levels[2] > 0);
        _sizeChanges += isMeasured && _isLarge != wasLarge;
    }
    void endSpan(bool isMeasured) { _frozenMs += isMeasured * _eye.takeFrozenMs(); }

    void report(const std::string& line) const {
        bench::report(line + ".frozen", _frozenMs / Percent, "%", bench::atMost(MostFrozen));
        bench::report(line + ".size_changes", double(_sizeChanges) / Rounds, "");
    }

private:
    support::SimulatedStreams::Stream& _stream;
    FilmCamera _camera;
    Eye _eye;
    bool _isLarge = false;
    int _sizeChanges = 0;
    double _frozenMs = 0;
};

void measure(const std::string& line, peers::RoomLinkFaults peers::RoomFaults::*sharedWay) {
    const Film film;
    Meeting meeting;
    Picture up(film, meeting.guest(), meeting.host());
    Picture down(film, meeting.host(), meeting.guest());
    const auto run = [&](std::chrono::milliseconds span, const peers::RoomFaults& faults, bool isMeasured) {
        for (; span.count() > 0; span -= Tick) {
            meeting.run(Tick, faults, isMeasured);
            up.look(isMeasured);
            down.look(isMeasured);
        }
        up.endSpan(isMeasured);
        down.endSpan(isMeasured);
    };
    peers::RoomFaults free{.up = {.delayMs = OneWayMs}, .down = {.delayMs = OneWayMs}};
    (free.*sharedWay).rate = 1'000'000;
    peers::RoomFaults shared = free;
    (shared.*sharedWay).isShared = true;
    for (int round = 0; round < Rounds; ++round) {
        run(1min, free, false);
        run(Transfer, shared, true);
    }
    meeting.report(line, MostConcealed);
    up.report(line + ".up");
    down.report(line + ".down");
}

} // namespace

void measureSharedLink() {
    measure("room.upload", &peers::RoomFaults::up);
    measure("room.download", &peers::RoomFaults::down);
}
