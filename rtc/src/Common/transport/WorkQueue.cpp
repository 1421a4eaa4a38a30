#include "rtc/src/Common/transport/WorkQueue.h"

#include <algorithm>

namespace Common {

void Work::run() {
    if (job) {
        job->execute();
        job.reset();
        return;
    }
    for (Handle<EventBase>& event : events) {
        target->onProcEvent(*event);
        event.reset();
    }
    events.clear();
    target->onBatchEnd();
}

void WorkQueue::add(Handle<ExecuteBase> job) {
    _urgent.emplace_back().job = std::move(job);
}

void WorkQueue::add(EventArray& target, Handle<EventBase> event, bool urgent) {
    (urgent ? target._urgent : target._normal).events.push_back(std::move(event));
    if (!target._taken)
        lineUp(target);
}

bool WorkQueue::take(Work& work) {
    while (size() > 0) {
        const bool urgent = !_urgent.empty();
        std::deque<Turn>& line = urgent ? _urgent : _normal;
        Turn& turn = line.front();
        if (EventArray* target = turn.target.get()) {
            EventArray::Lane& lane = urgent ? target->_urgent : target->_normal;
            lane.inLine = false;
            // One that a thread has taken from the other line gets back in line when it is given back.
            if (!std::exchange(target->_taken, true)) {
                work.events.swap(lane.events);
                work.target = std::move(turn.target);
            }
        } else {
            work.job = std::move(turn.job);
        }
        line.pop_front();
        if (work.job || work.target)
            return true;
    }
    return false;
}

bool WorkQueue::takeIdle(EventArray& target) {
    return target._urgent.events.empty() && target._normal.events.empty() && !std::exchange(target._taken, true);
}

void WorkQueue::giveBack(EventArray& target) {
    target._taken = false;
    lineUp(target);
}

size_t WorkQueue::urgentTargets() const {
    return size_t(std::count_if(_urgent.begin(), _urgent.end(), [](const Turn& turn) { return !turn.job; }));
}

void WorkQueue::lineUp(EventArray& target) {
    const auto join = [&](EventArray::Lane& lane, std::deque<Turn>& line) {
        if (!lane.events.empty() && !std::exchange(lane.inLine, true))
            line.emplace_back().target = &target;
    };
    join(target._urgent, _urgent);
    join(target._normal, _normal);
}

} // namespace Common
