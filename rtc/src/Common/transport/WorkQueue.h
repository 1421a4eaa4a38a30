#pragma once

#include "rtc/src/Common/transport/EventBase.h"

#include <deque>

namespace Common {

/// One turn of a thread: a job, or a batch of one target's events.
struct Work {
    Handle<ExecuteBase> job;
    Handle<EventArray> target;
    EventArray::Events events;

    /// Lets go of the job and the events; the target stays until the queue has it back.
    void run();
};

/// Decides what runs next: jobs and urgent events in the order they came, then the other events, and no target on two
/// threads. Its owner guards it with a lock, under which it destroys nothing that it was given.
class WorkQueue {
public:
    void add(Handle<ExecuteBase> job);
    void add(EventArray& target, Handle<EventBase> event, bool urgent);

    /// Fills an empty `work` with what is next; false when nothing is ready.
    bool take(Work& work);
    /// Takes a target that has no events and that no thread has, for a batch of the caller's own making.
    bool takeIdle(EventArray& target);
    /// Ends the turn of a target that was taken.
    void giveBack(EventArray& target);

    /// The turns that are ready.
    size_t size() const { return _urgent.size() + _normal.size(); }
    size_t urgentTargets() const;
    size_t normalTargets() const { return _normal.size(); }

private:
    struct Turn {
        Handle<ExecuteBase> job;
        Handle<EventArray> target;
    };

    void lineUp(EventArray& target);

    std::deque<Turn> _urgent;
    std::deque<Turn> _normal;
};

} // namespace Common
