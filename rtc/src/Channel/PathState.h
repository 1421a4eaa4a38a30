#pragma once

#include "rtc/src/Channel/DelayEstimator.h"
#include "rtc/src/Channel/LossEstimator.h"
#include "rtc/src/Channel/Outage.h"
#include "rtc/src/Channel/Pacer.h"
#include "rtc/src/Channel/PeakTime.h"
#include "rtc/src/Channel/TrafficCounter.h"

namespace Common::channel {

/// What one send incarnation knows of the path. Sending and acknowledgements fill it in; the rate control reads it
/// and sets the pacer.
struct PathState {
    explicit PathState(Ticks now) : outage(now), rto(200, now), reorderSpread(0, now), traffic(now), pacer(now) {}

    Outage outage;
    PeakTime rto;
    /// By how much a packet may be overtaken and still arrive.
    PeakTime reorderSpread;
    DelayEstimator delay;
    LossEstimator loss;
    TrafficCounter traffic;
    Pacer pacer;
};

} // namespace Common::channel
