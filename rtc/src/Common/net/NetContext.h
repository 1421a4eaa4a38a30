#pragma once

#include "Common/Sync.h"
#include "rtc/src/Common/net/NetEmulatorI.h"
#include "rtc/src/Common/net/NetNotices.h"
#include "rtc/src/Common/net/NetPoll.h"
#include "rtc/src/Common/net/TrafficMeter.h"

namespace Common {

/// What a driver shares with its sockets and threads, any of which may outlive it.
struct NetContext {
    explicit NetContext(int maxSockets) : poll(maxSockets) {}

    net_poll poll;
    NetNotices notices{poll};
    NetEmulatorI emulator;
    TrafficMeter sent;
    TrafficMeter received;
    std::atomic<bool> stopPoll = false;
    Event stopSchedule;
    std::atomic<int> minSleepMs = 0;
};

} // namespace Common
