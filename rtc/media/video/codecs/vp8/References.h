#pragma once

#include "rtc/media/video/codecs/ReferenceTracker.h"
#include "rtc/media/video/codecs/vp8/PayloadDescriptor.h"

namespace qivmme::vp8 {

/// A frame may be predicted from the one before it and from two that lie further back, and only the decoder sees from
/// which. So it must follow the last one without a gap, unless its layer says that it doesn't need those between them.
class References final : public ReferenceTracker {
public:
    bool canDecode(const ReceivedFrame& frame) const override;
    bool canSkipTo(const ReceivedFrame& frame) const override { return canDecode(frame); }
    bool canDoWithout(rtc::ByteSpan payload) const override;
    void onDecoded(const ReceivedFrame& frame) override;
    void breakChain() override { _hasChain = false; }

private:
    bool _hasChain = false;
    uint16_t _lastSequence = 0;
    std::optional<PayloadDescriptor::PictureId> _lastPictureId;
    /// The last frame of the lowest layer.
    std::optional<uint8_t> _base;
};

} // namespace qivmme::vp8
