#include "rtc/media/audio/engine/Ticker.h"

#include "rtc/media/sound/Samples.h"
#include "rtc/src/toolbox/Guard.h"

#include <pthread.h>
#include <sys/resource.h>
#include <unistd.h>
#include <utility>

namespace qivmme::audio {
namespace {

using namespace std::chrono_literals;

constexpr std::chrono::milliseconds Interval(FrameMs);
constexpr auto IdleDelay = 90ms;
constexpr auto MaxCatchUp = 500ms;
constexpr int Niceness = -10;

} // namespace

Ticker::Ticker(std::function<void()> tick, std::function<bool()> isIdle, WakeUp& wakeUp)
    : _tick(std::move(tick)), _isIdle(std::move(isIdle)), _wakeUp(wakeUp), _clockObserver([this] { _wakeUp.signal(); }),
      _thread([this, start = rtc::monotonicTime()](const std::stop_token& stop) { run(stop, start); }) {}

void Ticker::run(const std::stop_token& stop, std::chrono::nanoseconds start) {
    pthread_setname_np(pthread_self(), "voice");
    // A late tick is heard. Where the user may not raise a thread's priority this fails, and nothing is lost.
    setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), Niceness);
    std::chrono::nanoseconds due = start + Interval;
    unsigned signalsSeen = 0;
    while (!stop.stop_requested()) {
        const std::chrono::nanoseconds now = rtc::monotonicTime();
        if (now < due) {
            const bool wasIdle = _isIdle();
            _wakeUp.wait(stop, due - now + (wasIdle ? IdleDelay : 0ms), signalsSeen);
            // A channel or device that has just come must not get the ticks from before it, all at once.
            if (wasIdle && !_isIdle())
                due = std::max(due, rtc::monotonicTime());
            continue;
        }
        due = std::max(due, now - MaxCatchUp) + Interval;
        rtc::guarded("voice engine", _tick);
    }
}

} // namespace qivmme::audio
