#pragma once

#include "rtc/src/client/qod/BitrateStats.h"
#include "rtc/src/client/transport/LimitedQueue.h"

#include <condition_variable>
#include <mutex>
#include <thread>

namespace vyx {

/// One direction of all media datagrams. It hands them straight on or, while network limits are set, from a thread of
/// its own ("netlimit") when they are due. `deliver` runs without a lock.
class DatagramPath {
public:
    explicit DatagramPath(VyxSendCb deliver) : _deliver(std::move(deliver)) {}
    ~DatagramPath() { reset(); }

    /// Gives what `deliver` gives, or 0 when the datagram was queued.
    int pass(std::string_view to, rtc::ByteSpan datagram);
    /// What has come in over the last two seconds, in bit/s.
    uint32_t incomingBitrate();

    /// Has no effect when the system has no thread for it.
    void setLimits(const VyxNetworkLimits& limits);
    /// Ends the thread, and forgets the limits and what is queued. Not to be called from `deliver`.
    void reset();

private:
    void drain(const std::stop_token& stop);

    const VyxSendCb _deliver;
    std::mutex _mutex;
    std::condition_variable_any _changed;
    bool _hasChanged = false;
    LimitedQueue _queue;
    rtc::qod::BitrateStats _incoming;
    std::jthread _thread;
};

} // namespace vyx
