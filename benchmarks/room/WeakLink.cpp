#include "benchmarks/room/WeakLink.h"

#include "benchmarks/room/Eye.h"
#include "benchmarks/room/Film.h"
#include "benchmarks/room/Meeting.h"
#include "benchmarks/support/Processes.h"
#include "benchmarks/support/Report.h"

#include <random>
#include <utility>

using namespace std::chrono_literals;

namespace {

constexpr int Meetings = 96;
constexpr auto Settling = 20s;
constexpr auto Measured = 2min;
constexpr auto Tick = 10ms;

struct Range {
    double least;
    double most;
};

/// Glides from one rate to the next, each drawn by chance, so that no rule can fit one rhythm.
class SwayingRate {
public:
    SwayingRate(Range range, uint32_t seed) : _rates(range.least, range.most), _random(seed) {}

    /// Call it for each tick.
    uint32_t next() {
        if (_ticks++ % GlideTicks == 0)
            _from = std::exchange(_to, _rates(_random));
        const double share = double(_ticks % GlideTicks) / GlideTicks;
        return uint32_t(_from + (_to - _from) * share);
    }

private:
    static constexpr int GlideTicks = 3s / Tick;

    std::uniform_real_distribution<> _rates;
    std::mt19937 _random;
    int _ticks = 0;
    double _from = 0;
    double _to = _rates(_random);
};

struct Outcome {
    double frozenPercent;
    double concealedPercent;
};

/// One way of the guest's link is weak.
Outcome meet(const Film& film, bool isUp, Range range, uint32_t seed) {
    Meeting meeting(/*withCameras=*/true, seed);
    support::TestClient& sender = isUp ? meeting.guest() : meeting.host();
    FilmCamera camera(film, *sender.streams.video(sender.id));
    Eye eye(isUp ? meeting.host() : meeting.guest(), sender.id);
    SwayingRate rate(range, seed);
    peers::RoomFaults faults{.up = {.delayMs = OneWayMs}, .down = {.delayMs = OneWayMs}};
    const auto run = [&](std::chrono::milliseconds span, bool isMeasured) {
        for (; span.count() > 0; span -= Tick) {
            (isUp ? faults.up : faults.down).rate = rate.next();
            meeting.run(Tick, faults, isMeasured);
            eye.look();
        }
        return eye.takeFrozenMs();
    };
    run(Settling, false);
    const double frozenMs = run(Measured, true);
    return {100 * frozenMs / double(std::chrono::milliseconds(Measured).count()),
            (isUp ? meeting.hostsEar() : meeting.guestsEar()).concealedPercent()};
}

void measure(const Film& film, bool isUp, Range range, const Outcome& goal) {
    Outcome mean{};
    for (const Outcome& each :
         bench::onAllCores(Meetings, [&](int index) { return meet(film, isUp, range, index + 1); })) {
        mean.frozenPercent += each.frozenPercent / Meetings;
        mean.concealedPercent += each.concealedPercent / Meetings;
    }
    const std::string line = "room.weak" + std::to_string(int(range.most / 1000)) + (isUp ? ".up" : ".down");
    bench::report(line + ".frozen", mean.frozenPercent, "%", bench::atMost(goal.frozenPercent));
    bench::report(line + ".concealed", mean.concealedPercent, "%", bench::atMost(goal.concealedPercent));
}

} // namespace

void measureWeakLink() {
    const Film film;
    constexpr Range Weak{40'000, 300'000};
    constexpr Range Better{60'000, 500'000};
    measure(film, true, Weak, {.frozenPercent = 8, .concealedPercent = 3.4});
    measure(film, true, Better, {.frozenPercent = 4, .concealedPercent = 2.4});
    measure(film, false, Weak, {.frozenPercent = 9, .concealedPercent = 3.8});
    measure(film, false, Better, {.frozenPercent = 9, .concealedPercent = 2.4});
}
