#include "app/ui/views/Animation.h"

namespace mirovo {

namespace {

int runningCount = 0;

} // namespace

void Animation::start(double from, double to, MainQueue::Duration duration, std::function<void(double)> step,
                      std::function<void()> completion, QEasingCurve::Type curve) {
    stop();
    ++runningCount;
    _frames = MainQueue::every(Frame, [=, this, last = MainQueue::now(), elapsed = 0ms]() mutable {
        // At least a frame each time, so that a date that is set back doesn't hold the animation up.
        const QDateTime now = MainQueue::now();
        elapsed += std::max(Frame, MainQueue::Duration(std::exchange(last, now).msecsTo(now)));
        if (elapsed < duration)
            return step(from + (to - from) * QEasingCurve(curve).valueForProgress(1.0 * elapsed / duration));
        stop();
        step(to);
        if (completion)
            completion();
    });
    step(from);
}

void Animation::stop() {
    runningCount -= isRunning();
    _frames.dispose();
}

bool Animation::anyRunning() {
    return runningCount > 0;
}

} // namespace mirovo
