#pragma once

#include "rtc/src/client/qod/QodTypes.h"
#include "rtc/src/toolbox/Sequence.h"

#include <utility>

namespace rtc::qod {

/// No packet for so long is an outage, and no congestion.
inline constexpr Ms OutageMs = 500;

/// Tells the reports of the link's own loss from those of an outage, which say nothing of how much it can carry.
class OutageFilter {
public:
    /// `highestSeq` is the newest packet that the peer has got, and `newestSent` the newest that we have sent. True
    /// when all packets that the report covers were sent while the link worked.
    bool accepts(uint32_t highestSeq, uint16_t newestSent, Ms now) {
        const auto before = std::exchange(_highestSeq, highestSeq);
        if (before == highestSeq)
            return false;
        if (now - std::exchange(_advancedAt, now) >= OutageMs)
            _sentInOutage = newestSent;
        if (_sentInOutage && before && isNewer(*_sentInOutage, uint16_t(*before)))
            return false;
        _sentInOutage.reset();
        return true;
    }

private:
    std::optional<uint32_t> _highestSeq;
    Ms _advancedAt = 0;
    std::optional<uint16_t> _sentInOutage;
};

} // namespace rtc::qod
