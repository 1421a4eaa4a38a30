#pragma once

#include "rtc/external/src/Client/core/ClientCore.h"

namespace Client {

/// The place of one call of which only one may be outstanding. The reply to a call that was cancelled or replaced is
/// ignored.
class CallSlot {
public:
    using Completion = Handle<Common::AgentAsync>;
    using Send = std::function<void(const Completion&)>;
    using OnReply = std::function<void(int result, const Handle<IputStream>& reply)>;

    explicit CallSlot(ClientCore& core) : _core(core) {}

    bool isOutstanding() const { return _outstanding; }
    /// `send` runs after the lock, and so must own what it sends. `onReply` runs under it, with the slot free again.
    void start(Send send, OnReply onReply);
    void cancel() { _outstanding = false; }

private:
    ClientCore& _core;
    unsigned _serial = 0;
    bool _outstanding = false;
};

} // namespace Client
