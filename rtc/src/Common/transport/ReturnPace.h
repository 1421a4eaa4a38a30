#pragma once

#include <cstdint>

namespace Common {

/// When the traffic may go back to a connection that was blocked. Some firewalls let only the first packets pass, and
/// each return to such a path costs seconds. So after one that fails soon the next has to wait, longer each time. It
/// has no lock: as a value that fits into an atomic, any thread may look at it.
class alignas(uint64_t) ReturnPace {
public:
    bool isDue(unsigned now) const { return now - _changedAt >= _restMs; }
    ReturnPace afterComingUp(unsigned now) const;
    ReturnPace afterBlockage(unsigned now) const;

private:
    uint32_t _changedAt = 0; ///< when it last came up or was blocked
    uint32_t _restMs = 0;
};

} // namespace Common
