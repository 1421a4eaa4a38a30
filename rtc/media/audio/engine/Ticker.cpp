#include "rtc/media/audio/engine/Ticker.h"

#include "rtc/media/sound/Samples.h"
#include "rtc/src/toolbox/Guard.h"

#include <pthread.h>
#include <sys/resource.h>
#include <unistd.h>
#include <utility>

namespace qivmme::audio {
namespace {

constexpr std::chrono::milliseconds Interval(FrameMs);
constexpr std::chrono::milliseconds MaxCatchUp(500);
constexpr int Niceness = -10;

} // namespace

Ticker::Ticker(std::function<void()> tick)
    : _tick(std::move(tick)), _clockObserver([this] {
          const std::lock_guard lock(_mutex);
          _clockSkipped = true;
          _wakeUp.notify_all();
      }),
      _thread([this, start = rtc::monotonicTime()](const std::stop_token& stop) { run(stop, start); }) {}

void Ticker::run(const std::stop_token& stop, std::chrono::nanoseconds start) {
    pthread_setname_np(pthread_self(), "voice");
    // A late tick is heard. Where the user may not raise a thread's priority this fails, and nothing is lost.
    setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), Niceness);
    std::chrono::nanoseconds due = start + Interval;
    while (!stop.stop_requested()) {
        const std::chrono::nanoseconds now = rtc::monotonicTime();
        if (now < due) {
            std::unique_lock lock(_mutex);
            _wakeUp.wait_for(lock, stop, due - now, [this] { return std::exchange(_clockSkipped, false); });
            continue;
        }
        due = std::max(due, now - MaxCatchUp) + Interval;
        rtc::guarded("voice engine", _tick);
    }
}

} // namespace qivmme::audio
