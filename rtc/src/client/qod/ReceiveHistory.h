#pragma once

#include "rtc/src/client/qod/QodPacket.h"

#include <utility>

namespace rtc::qod {

/// The duplicate filter. Retransmissions and probes are copies of packets that may have arrived already.
class ReceiveHistory {
public:
    /// 0, as at first, disables the filter.
    void setSize(size_t slotCount) { _seen.resize(slotCount); }

    /// Whether the packet is new. While the filter is disabled all are; otherwise none beyond the MTU is.
    bool Check(const QodHeaderInfo& header) {
        if (_seen.empty())
            return true;
        return header.payloadLength <= MaxPayload &&
               std::exchange(_seen[header.seq % _seen.size()], header.seq) != header.seq;
    }

private:
    std::vector<std::optional<uint16_t>> _seen;
};

} // namespace rtc::qod
