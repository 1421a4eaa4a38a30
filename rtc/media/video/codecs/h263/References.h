#pragma once

#include "rtc/media/video/codecs/ReferenceTracker.h"

namespace qivmme::h263 {

/// Each picture is predicted from the one before it. A gap between two may be one of FEC packets only; the pictures'
/// numbers tell, since they rise by the same step while none is missing. One step alone may be that over a missing one.
class References final : public ReferenceTracker {
public:
    void onWhole(const ReceivedFrame& frame) override;
    bool canDecode(const ReceivedFrame& frame) const override;
    bool canSkipTo(const ReceivedFrame& frame) const override;
    bool canDoWithout(rtc::ByteSpan) const override { return false; }
    void onDecoded(const ReceivedFrame& frame) override;
    void breakChain() override { _hasChain = false; }

private:
    bool _hasChain = false;
    uint16_t _lastSequence = 0;
    uint8_t _lastNumber = 0;
    /// Of the picture that got whole last.
    uint8_t _newestNumber = 0;
    int _stepsSeen = 0;
    uint8_t _leastStep = UINT8_MAX;
};

} // namespace qivmme::h263
