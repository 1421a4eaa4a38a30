#pragma once

#include "Common/Net.h"

#include <array>
#include <atomic>
#include <mutex>
#include <vector>

namespace Common {

class net_poll;

/// What sockets have to tell their receivers. It is queued, by any thread and under any lock, and told by the poll
/// thread with no lock held.
class NetNotices {
public:
    /// In the order of delivery.
    enum Kind { ConnReady, SendReady, ConnClose, KindCount };

    explicit NetNotices(net_poll& poll) : _poll(poll) {}

    /// An empty handle queues nothing.
    void post(Kind kind, Handle<NetReceiver> receiver);
    void deliver();
    /// Drops what is queued, and whatever comes later, untold.
    void close();

private:
    using Queues = std::array<std::vector<Handle<NetReceiver>>, KindCount>;

    Queues take();

    net_poll& _poll;
    std::atomic<bool> _pending = false;
    std::mutex _mutex;
    Queues _queues;
    bool _closed = false;
};

} // namespace Common
