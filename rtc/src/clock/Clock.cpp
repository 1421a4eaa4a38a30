#include "rtc/src/clock/Clock.h"

#include <atomic>
#include <cstdint>
#include <ctime>
#include <mutex>
#include <set>

namespace rtc {
namespace {

using std::chrono::nanoseconds;

// A system clock that can be shifted or stopped. Readers take no lock; only the DrivenClock writes.
class Source {
public:
    constexpr explicit Source(clockid_t id) : _id(id) {}

    nanoseconds now() const {
        const int64_t stopped = _stoppedAt.load();
        return nanoseconds(stopped != Moving ? stopped : system() + _offset.load());
    }

    void stopAtFullMinute() { _stoppedAt = std::chrono::ceil<std::chrono::minutes>(now()) / nanoseconds(1); }

    void resume() {
        if (_stoppedAt != Moving)
            _offset = _stoppedAt - system();
        _stoppedAt = Moving;
    }

    void shift(nanoseconds span) { (_stoppedAt != Moving ? _stoppedAt : _offset) += span.count(); }

    void reset() {
        _offset = 0;
        _stoppedAt = Moving;
    }

private:
    static constexpr int64_t Moving = INT64_MIN;

    int64_t system() const {
        timespec time{};
        clock_gettime(_id, &time);
        return time.tv_sec * 1'000'000'000LL + time.tv_nsec;
    }

    const clockid_t _id;
    std::atomic<int64_t> _offset = 0;
    std::atomic<int64_t> _stoppedAt = Moving;
};

constinit Source monotonic(CLOCK_BOOTTIME);
constinit Source wall(CLOCK_REALTIME);

struct Observers {
    std::mutex mutex;
    std::set<const std::function<void()>*> callbacks;
};

// Never destroyed, since an observer may be a static object itself.
Observers& observers() {
    static auto* const all = new Observers;
    return *all;
}

} // namespace

nanoseconds monotonicTime() {
    return monotonic.now();
}

nanoseconds wallTime() {
    return wall.now();
}

DrivenClock::DrivenClock(Mode mode) {
    if (mode == Frozen) {
        monotonic.stopAtFullMinute();
        wall.stopAtFullMinute();
    }
}

DrivenClock::~DrivenClock() {
    monotonic.resume();
    wall.reset();
}

void DrivenClock::advance(nanoseconds span) {
    monotonic.shift(span);
    wall.shift(span);
    const std::lock_guard lock(observers().mutex);
    for (const auto* onAdvance : observers().callbacks)
        (*onAdvance)();
}

void DrivenClock::setWallTime(nanoseconds sinceEpoch) {
    wall.shift(sinceEpoch - wall.now());
}

ClockObserver::ClockObserver(std::function<void()> onAdvance) : _onAdvance(std::move(onAdvance)) {
    const std::lock_guard lock(observers().mutex);
    observers().callbacks.insert(&_onAdvance);
}

ClockObserver::~ClockObserver() {
    const std::lock_guard lock(observers().mutex);
    observers().callbacks.erase(&_onAdvance);
}

} // namespace rtc
