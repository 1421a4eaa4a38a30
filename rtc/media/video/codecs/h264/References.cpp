#include "rtc/media/video/codecs/h264/References.h"

#include "rtc/media/video/codecs/h264/LayerHeader.h"

#include <algorithm>

namespace qivmme::h264 {
namespace {

constexpr size_t MaxDecoded = 256;
/// `frame_num` may have just four bits, so over a longer gap an equal one proves nothing.
constexpr int MaxBridgedPackets = 15;

} // namespace

bool PlainReferences::canDecode(const ReceivedFrame& frame) const {
    const FrameHead head = headOf(frame.data);
    if (head.isKeyFrame())
        return head.hasParameterSet || _hasParameterSet;
    return head.slice.empty() ? head.hasParameterSet : _hasChain && follows(frame, head.slice);
}

bool PlainReferences::canSkipTo(const ReceivedFrame& frame) const {
    const FrameHead head = headOf(frame.data);
    return head.isKeyFrame() && head.hasParameterSet;
}

/// A gap between two frames may be one of FEC or keep-alive packets only; the slice's own count tells.
bool PlainReferences::follows(const ReceivedFrame& frame, rtc::ByteSpan slice) const {
    const auto gap = static_cast<uint16_t>(frame.firstSequence - _lastSequence - 1);
    if (gap == 0)
        return true;
    if (gap > MaxBridgedPackets || !_sliceLayout || !_lastReferenceFrameNum)
        return false;
    return frameNum(slice, *_sliceLayout) == (*_lastReferenceFrameNum + 1) % (1u << _sliceLayout->frameNumBits);
}

void PlainReferences::onDecoded(const ReceivedFrame& frame) {
    const FrameHead head = headOf(frame.data);
    _hasChain |= head.isKeyFrame();
    _lastSequence = frame.lastSequence;
    if (head.hasParameterSet) {
        _hasParameterSet = true;
        for (const rtc::ByteSpan unit : splitUnits(frame.data))
            if (nalType(unit[0]) == NalType::Sps)
                _sliceLayout = sliceLayout(unit);
    }
    if (!head.slice.empty() && isReference(head.slice[0]) && _sliceLayout)
        _lastReferenceFrameNum = frameNum(head.slice, *_sliceLayout);
}

bool LayeredReferences::canDecode(const ReceivedFrame& frame) const {
    const FramePlace place = LayerHeader::of(frame.payloadHead).place;
    return place.keyFrame || hasDecoded(place.spatialLayer, place.reference());
}

bool LayeredReferences::canDoWithout(rtc::ByteSpan payload) const {
    const FramePlace place = LayerHeader::of(payload).place;
    return place.baseDistance > 0 && hasDecoded(place.spatialLayer, place.base());
}

bool LayeredReferences::hasDecoded(uint8_t spatialLayer, uint16_t number) const {
    return spatialLayer == _spatialLayer && std::ranges::find(_decoded, number) != _decoded.end();
}

void LayeredReferences::onDecoded(const ReceivedFrame& frame) {
    const FramePlace place = LayerHeader::of(frame.payloadHead).place;
    if (place.baseDistance == 0 || place.keyFrame || _decoded.size() >= MaxDecoded)
        _decoded.clear();
    _spatialLayer = place.spatialLayer;
    _decoded.push_back(place.number);
}

} // namespace qivmme::h264
