#include "rtc/media/video/receive/ReferenceTracker.h"

#include <algorithm>

namespace qivmme {
namespace {

constexpr size_t SliceHeadLength = 32;
constexpr size_t MaxDecoded = 256;
/// `frame_num` may have just four bits, so over a longer gap an equal one proves nothing.
constexpr int MaxBridgedPackets = 15;

} // namespace

ReferenceTracker::Needs ReferenceTracker::needsOf(const ReceivedFrame& frame) {
    Needs needs{frame.layer, frame.firstSequence};
    if (frame.layer) {
        needs.keyFrame = needs.hasParameterSet = frame.layer->keyFrame;
        return needs;
    }
    for (const rtc::ByteSpan unit : h264::splitUnits(frame.data)) {
        const h264::NalType type = h264::nalType(unit[0]);
        needs.hasParameterSet |= type == h264::NalType::Sps;
        if (h264::isSlice(type)) {
            needs.keyFrame = type == h264::NalType::Idr;
            needs.sliceHead.assign(unit.data(), unit.data() + std::min(unit.size(), SliceHeadLength));
            break;
        }
    }
    return needs;
}

bool ReferenceTracker::canDecode(const Needs& needs) const {
    if (needs.keyFrame)
        return needs.hasParameterSet || _hasParameterSet;
    if (needs.layer)
        return hasDecoded(needs.layer->spatialLayer, needs.layer->reference());
    return needs.sliceHead.empty() ? needs.hasParameterSet : _hasChain && followsInPlainStream(needs);
}

bool ReferenceTracker::canSkipTo(const Needs& needs) const {
    return needs.layer ? canDecode(needs) : needs.keyFrame && needs.hasParameterSet;
}

bool ReferenceTracker::canDoWithout(const std::optional<h264::LayerHeader>& layer) const {
    return layer && layer->baseDistance > 0 && hasDecoded(layer->spatialLayer, layer->base());
}

bool ReferenceTracker::hasDecoded(uint8_t spatialLayer, uint16_t number) const {
    return _hasChain && spatialLayer == _spatialLayer && std::ranges::find(_decoded, number) != _decoded.end();
}

/// A gap between two frames may be one of FEC or keep-alive packets only; the slice's own count tells.
bool ReferenceTracker::followsInPlainStream(const Needs& needs) const {
    const auto gap = static_cast<uint16_t>(needs.firstSequence - _lastSequence - 1);
    if (gap == 0)
        return true;
    if (gap > MaxBridgedPackets || !_sliceLayout || !_lastReferenceFrameNum)
        return false;
    return h264::frameNum(needs.sliceHead, *_sliceLayout) ==
           (*_lastReferenceFrameNum + 1) % (1u << _sliceLayout->frameNumBits);
}

void ReferenceTracker::onDecoded(const ReceivedFrame& frame, const Needs& needs) {
    _hasChain |= needs.keyFrame;
    if (const auto& layer = needs.layer) {
        if (layer->baseDistance == 0 || needs.keyFrame || _decoded.size() >= MaxDecoded)
            _decoded.clear();
        _spatialLayer = layer->spatialLayer;
        _decoded.push_back(layer->number);
        return;
    }

    _lastSequence = frame.lastSequence;
    if (needs.hasParameterSet) {
        _hasParameterSet = true;
        for (const rtc::ByteSpan unit : h264::splitUnits(frame.data))
            if (h264::nalType(unit[0]) == h264::NalType::Sps)
                _sliceLayout = h264::sliceLayout(unit);
    }
    const bool isReference = !needs.sliceHead.empty() && h264::isReference(needs.sliceHead[0]);
    if (isReference && _sliceLayout)
        _lastReferenceFrameNum = h264::frameNum(needs.sliceHead, *_sliceLayout);
}

} // namespace qivmme
