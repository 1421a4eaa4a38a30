#pragma once

#include "rtc/src/client/qod/QodTypes.h"

namespace rtc::qod {

/// The peer raises our upload target only when it sees more traffic than the encoder makes. So in phases, the first at
/// once, the gap between the two is filled with probes. This class says when.
class UploadProber {
public:
    bool enabled = true;
    DetectParams params;
    uint32_t requiredBps = 0;

    /// Gives the milliseconds that this tick is to fill at the target rate; 0 outside a phase.
    Ms tick(uint32_t targetBps, Ms now);

private:
    bool goesOn(uint32_t targetBps, Ms now) const;

    bool _detecting = false;
    bool _firstPhase = false;
    /// The start of the phase, or the end of the last one.
    std::optional<Ms> _since;
    Ms _pause = 0;
    uint32_t _probedBps = 0;
    std::optional<Ms> _lastTick;
};

} // namespace rtc::qod
