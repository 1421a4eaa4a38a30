#pragma once

#include "rtc/media/video/codecs/ReferenceTracker.h"

namespace qivmme::h263 {

/// Each picture is predicted from the one before it. A gap between two may be one of FEC packets only; the pictures'
/// numbers tell, since they rise by the same step while none is missing.
class References final : public ReferenceTracker {
public:
    bool canDecode(const ReceivedFrame& frame) const override;
    bool canSkipTo(const ReceivedFrame& frame) const override;
    bool canDoWithout(rtc::ByteSpan) const override { return false; }
    void onDecoded(const ReceivedFrame& frame) override;
    void breakChain() override { _hasChain = false; }

private:
    bool _hasChain = false;
    uint16_t _lastSequence = 0;
    uint8_t _lastNumber = 0;
    /// The least so far.
    uint8_t _step = UINT8_MAX;
};

} // namespace qivmme::h263
