#pragma once

#include "Common/Handle.h"

#include <vector>

namespace Common {

/// Something that a connection has to deal with.
class EventBase : public virtual Shared {
public:
    enum Kind { RecvData, SendRequest, SendReply, SendSignal, Check, Close };

    explicit EventBase(Kind kind) : kind(kind) {}

    const Kind kind;
};

/// A job that runs once on a processor thread. It may block, and lets no exception out.
class ExecuteBase : public virtual Shared {
public:
    virtual void execute() = 0;
};

/// The target of events. It gets them in batches and never on two threads at once, so what only its events touch needs
/// no lock. Urgent events keep their order, and so do the others.
class EventArray : public virtual Shared {
public:
    using Events = std::vector<Handle<EventBase>>;

    virtual void onProcEvent(EventBase& event) = 0;
    /// Follows the last event of a batch.
    virtual void onBatchEnd() {}

private:
    friend class WorkQueue;

    // Under the lock of the queue.
    struct Lane {
        Events events;
        bool inLine = false; ///< the target stands in the queue's line of this urgency
    };
    Lane _urgent;
    Lane _normal;
    bool _taken = false; ///< a thread is working on a batch
};

} // namespace Common
