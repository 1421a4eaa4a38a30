#pragma once

#include "rtc/src/client/qod/QodTypes.h"
#include "rtc/src/client/qod/QodcPacket.h"

#include <array>

namespace rtc::qod {

/// Tells a new request for a key frame from the copies that follow it in case it is lost.
class KeyFrameRequestFilter {
public:
    bool isNew(const KeyFrameRequest& request, Ms now) {
        Arrival& last = _arrivals[request.counter % _arrivals.size()];
        if (last.request == request && now - last.time < CopyWithinMs)
            return false;
        last = {request, now};
        return true;
    }

private:
    struct Arrival {
        std::optional<KeyFrameRequest> request;
        Ms time = 0;
    };

    /// After that it is a new one: the counter wraps at 16, and many requests may have been lost in between.
    static constexpr Ms CopyWithinMs = 1000;

    /// By their counters.
    std::array<Arrival, 16> _arrivals;
};

} // namespace rtc::qod
