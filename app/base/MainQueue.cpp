#include "app/base/MainQueue.h"

#include <QCoreApplication>
#include <QPointer>
#include <QTimer>

#include <map>

namespace mirovo {

namespace {

using Duration = MainQueue::Duration;

/// All timers, by the steady time at which they are due. One Qt timer wakes the main loop for the first of them.
class Timers {
public:
    static Timers& shared() {
        // Never destroyed: objects that live to the end of the process may still cancel their timers.
        static auto* timers = new Timers;
        return *timers;
    }

    QDateTime date() const { return _frozen ? _frozenDate : QDateTime::currentDateTime(); }
    Duration time() const { return _frozen ? *_frozen : steadyTime() + _offset; }

    Disposable add(Duration delay, std::optional<Duration> period, MainQueue::Task task) {
        const auto timer = std::make_shared<Timer>(Timer{{}, period, std::move(task), {}});
        const auto lifetime = std::make_shared<detail::Lifetime>();
        timer->lifetime = lifetime;
        lifetime->atEnd([this, timer] { _due.erase(timer->key); });
        schedule(timer, time() + delay);
        return Disposable(lifetime);
    }

    void freeze(const QDateTime& date) {
        _frozen = time();
        _frozenDate = date;
    }

    void thaw() {
        _offset = *_frozen - steadyTime();
        _frozen.reset();
        arm();
    }

    void stall(Duration duration) { moveTo(*_frozen + duration); }

    void advance(Duration duration) {
        const Duration end = *_frozen + duration;
        QCoreApplication::sendPostedEvents();
        while (hasDue(end)) {
            moveTo(std::max(*_frozen, _due.begin()->first.first));
            fireFirst();
            QCoreApplication::sendPostedEvents();
        }
        moveTo(end);
    }

private:
    using Key = std::pair<Duration, quint64>;
    struct Timer {
        Key key;
        std::optional<Duration> period;
        MainQueue::Task task;
        std::weak_ptr<detail::Lifetime> lifetime;
    };

    static Duration steadyTime() {
        return std::chrono::duration_cast<Duration>(std::chrono::steady_clock::now().time_since_epoch());
    }
    bool hasDue(Duration time) const { return !_due.empty() && _due.begin()->first.first <= time; }

    void moveTo(Duration time) {
        _frozenDate = _frozenDate.addMSecs((time - *_frozen).count());
        _frozen = time;
    }

    void schedule(const std::shared_ptr<Timer>& timer, Duration due) {
        timer->key = {due, ++_lastSerial};
        _due.emplace(timer->key, timer);
        arm();
    }

    void fireFirst() {
        const auto timer = _due.extract(_due.begin()).mapped();
        if (const auto period = timer->period) {
            const Duration due = timer->key.first;
            schedule(timer, due + *period * ((time() - due) / *period + 1));
        } else if (const auto lifetime = timer->lifetime.lock()) {
            lifetime->end();
        }
        // The task may run a main loop of its own, in which the other timers must go on.
        arm();
        timer->task();
    }

    void arm() {
        if (_frozen || _due.empty())
            return;
        if (!_alarm) {
            _alarm = new QTimer(QCoreApplication::instance());
            _alarm->setSingleShot(true);
            _alarm->setTimerType(Qt::PreciseTimer);
            _alarm->callOnTimeout([this] { wake(); });
        }
        _alarm->start(std::clamp<Duration>(_due.begin()->first.first - time(), 0ms, 24h));
    }

    void wake() {
        // Timers added meanwhile wait for the next turn, so that the main loop gets its share.
        const Duration now = time();
        const quint64 lastSerial = _lastSerial;
        while (!_frozen && hasDue(now) && _due.begin()->first.second <= lastSerial)
            fireFirst();
        arm();
    }

    std::map<Key, std::shared_ptr<Timer>> _due;
    quint64 _lastSerial = 0;
    QPointer<QTimer> _alarm;
    Duration _offset{};
    std::optional<Duration> _frozen;
    QDateTime _frozenDate;
};

} // namespace

QDateTime MainQueue::now() {
    return Timers::shared().date();
}

MainQueue::Duration MainQueue::steadyNow() {
    return Timers::shared().time();
}

void MainQueue::post(Task task) {
    QMetaObject::invokeMethod(QCoreApplication::instance(), std::move(task), Qt::QueuedConnection);
}

void MainQueue::post(Owner owner, Task task) {
    const Signal<Unit> nextTurn([](const Sink<Unit>& sink) { post([sink] { sink.succeed({}); }); });
    nextTurn.subscribe(owner, std::move(task));
}

Disposable MainQueue::after(Duration delay, Task task) {
    return Timers::shared().add(delay, {}, std::move(task));
}

Disposable MainQueue::every(Duration period, Task task) {
    return Timers::shared().add(period, std::max(period, 1ms), std::move(task));
}

Signal<int> MainQueue::interval(Duration period) {
    return Signal<int>([period](const Sink<int>& sink) {
        sink.keep(every(period, [sink, count = 0]() mutable { sink.send(++count); }));
    });
}

Signal<int> MainQueue::countdown(int seconds) {
    return interval(1s).startWith(0).map([seconds](int passed) { return seconds - passed; }).take(seconds + 1);
}

TestClock::TestClock(const QDateTime& now) {
    set(now);
}

TestClock::~TestClock() {
    Timers::shared().thaw();
}

void TestClock::set(const QDateTime& now) {
    Timers::shared().freeze(now);
}

void TestClock::stall(MainQueue::Duration duration) {
    Timers::shared().stall(duration);
}

void TestClock::advance(MainQueue::Duration duration) {
    Timers::shared().advance(duration);
}

} // namespace mirovo
