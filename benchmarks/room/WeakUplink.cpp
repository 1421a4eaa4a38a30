#include "benchmarks/room/WeakUplink.h"

#include "benchmarks/room/Eye.h"
#include "benchmarks/room/Film.h"
#include "benchmarks/room/Meeting.h"
#include "benchmarks/support/Processes.h"
#include "benchmarks/support/Report.h"

#include <random>
#include <utility>

using namespace std::chrono_literals;

namespace {

constexpr int Meetings = 48;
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

Outcome meet(const Film& film, Range range, uint32_t seed) {
    Meeting meeting(/*withCameras=*/true, seed);
    FilmCamera camera(film, *meeting.guest().streams.video("guest"));
    Eye eye(meeting.host(), "guest");
    SwayingRate rate(range, seed);
    const auto run = [&](std::chrono::milliseconds span, bool isMeasured) {
        for (; span.count() > 0; span -= Tick) {
            meeting.run(Tick, {.up = {.delayMs = OneWayMs, .rate = rate.next()}, .down = {.delayMs = OneWayMs}},
                        isMeasured);
            eye.look();
        }
        return eye.takeFrozenMs();
    };
    run(Settling, false);
    const double frozenMs = run(Measured, true);
    return {100 * frozenMs / double(std::chrono::milliseconds(Measured).count()),
            meeting.hostsEar().concealedPercent()};
}

void measure(const Film& film, Range range, const Outcome& goal) {
    Outcome mean{};
    for (const Outcome& each : bench::onAllCores(Meetings, [&](int index) { return meet(film, range, index + 1); })) {
        mean.frozenPercent += each.frozenPercent / Meetings;
        mean.concealedPercent += each.concealedPercent / Meetings;
    }
    const std::string line = "room.weak" + std::to_string(int(range.most / 1000)) + ".up";
    bench::report(line + ".frozen", mean.frozenPercent, "%", bench::atMost(goal.frozenPercent));
    bench::report(line + ".concealed", mean.concealedPercent, "%", bench::atMost(goal.concealedPercent));
}

} // namespace

void measureWeakUplink() {
    const Film film;
    measure(film, {40'000, 300'000}, {.frozenPercent = 8, .concealedPercent = 3.4});
    measure(film, {60'000, 500'000}, {.frozenPercent = 4, .concealedPercent = 2.4});
}
