#pragma once

#include "rtc/sessions/profiles/MediaSettings.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <deque>
#include <memory>

namespace rtc::mnf {

/// Hands out the even ports of a range for RTP; the port above each is for RTCP.
class PortPool {
public:
    explicit PortPool(PortRange range);

    /// 0 when the pool is empty, or when three pairs in a row are in use on this machine. Those leave the pool for
    /// good.
    uint16_t take();
    /// The port rests for five minutes, so that no late packet of its call reaches the next.
    void giveBack(uint16_t port);

private:
    std::deque<uint16_t> _free;
    std::deque<std::pair<uint16_t, Stopwatch>> _resting;
};

struct PortPools {
    std::shared_ptr<PortPool> audio;
    std::shared_ptr<PortPool> video;
};

} // namespace rtc::mnf
