#pragma once

#include "rtc/media/video/codecs/ReferenceTracker.h"
#include "rtc/media/video/codecs/h264/NalUnit.h"

namespace qivmme::h264 {

/// Each frame of plain H.264 may need all those before it, back to the key frame.
class PlainReferences final : public ReferenceTracker {
public:
    bool canDecode(const ReceivedFrame& frame) const override;
    bool canSkipTo(const ReceivedFrame& frame) const override;
    bool canDoWithout(rtc::ByteSpan) const override { return false; }
    void onDecoded(const ReceivedFrame& frame) override;
    void breakChain() override { _hasChain = false; }

private:
    bool follows(const ReceivedFrame& frame, rtc::ByteSpan slice) const;

    bool _hasChain = false;
    uint16_t _lastSequence = 0;
    bool _hasParameterSet = false;
    std::optional<SliceLayout> _sliceLayout;
    std::optional<uint32_t> _lastReferenceFrameNum;
};

/// The frames of a layered stream name their references, so a loss above the lowest level breaks nothing.
class LayeredReferences final : public ReferenceTracker {
public:
    bool canDecode(const ReceivedFrame& frame) const override;
    bool canSkipTo(const ReceivedFrame& frame) const override { return canDecode(frame); }
    bool canDoWithout(rtc::ByteSpan payload) const override;
    void onDecoded(const ReceivedFrame& frame) override;
    void breakChain() override { _decoded.clear(); }

private:
    bool hasDecoded(uint8_t spatialLayer, uint16_t number) const;

    uint8_t _spatialLayer = 0;
    /// The frames from the last one of the lowest level on.
    std::vector<uint16_t> _decoded;
};

} // namespace qivmme::h264
