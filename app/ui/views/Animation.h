#pragma once

#include "app/base/MainQueue.h"

#include <QEasingCurve>

namespace mirovo {

/// One run of frames on the app's clock. Starting again, stopping or destroying it drops the run and its completion.
class Animation {
public:
    static constexpr MainQueue::Duration Frame = 16ms;

    Animation() = default;
    Animation(const Animation&) = delete;
    Animation& operator=(const Animation&) = delete;
    ~Animation() { stop(); }

    /// Calls `step` with values that go from `from` (at once) to `to`, then `completion`.
    void start(double from, double to, MainQueue::Duration duration, std::function<void(double)> step,
               std::function<void()> completion = {}, QEasingCurve::Type curve = QEasingCurve::OutCubic);
    void stop();
    bool isRunning() const { return !_frames.isDisposed(); }

    /// Whether anything on the screen is still on its way. Spinners don't count: they never arrive.
    static bool anyRunning();

private:
    Disposable _frames;
};

} // namespace mirovo
