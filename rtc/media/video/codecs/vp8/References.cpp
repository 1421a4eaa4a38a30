#include "rtc/media/video/codecs/vp8/References.h"

namespace qivmme::vp8 {
namespace {

PayloadDescriptor descriptorOf(rtc::ByteSpan payload) {
    rtc::ByteReader in(payload);
    return PayloadDescriptor::read(in);
}

bool isKeyFrame(const ReceivedFrame& frame) {
    return (frame.data[0] & 1) == 0;
}

} // namespace

bool References::canDecode(const ReceivedFrame& frame) const {
    if (isKeyFrame(frame))
        return true;
    if (!_hasChain)
        return false;
    const PayloadDescriptor descriptor = descriptorOf(frame.payloadHead);
    if (static_cast<uint16_t>(_lastSequence + 1) == frame.firstSequence ||
        (_lastPictureId && descriptor.pictureId == _lastPictureId->next()))
        return true;
    if (!descriptor.layer || !_base)
        return false;
    const PayloadDescriptor::Layer& layer = *descriptor.layer;
    return layer.temporal == 0 ? layer.base == static_cast<uint8_t>(*_base + 1)
                               : layer.synchronised && layer.base == *_base;
}

bool References::canDoWithout(rtc::ByteSpan payload) const {
    const auto layer = descriptorOf(payload).layer;
    return _hasChain && layer && layer->temporal > 0 && layer->base == _base;
}

void References::onDecoded(const ReceivedFrame& frame) {
    _hasChain |= isKeyFrame(frame);
    _lastSequence = frame.lastSequence;
    const PayloadDescriptor descriptor = descriptorOf(frame.payloadHead);
    _lastPictureId = descriptor.pictureId;
    _base = descriptor.layer ? std::optional(descriptor.layer->base) : std::nullopt;
}

} // namespace qivmme::vp8
