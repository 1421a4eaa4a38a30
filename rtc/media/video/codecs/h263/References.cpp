#include "rtc/media/video/codecs/h263/References.h"

#include "rtc/media/video/codecs/h263/PictureHeader.h"

#include <algorithm>

namespace qivmme::h263 {

bool References::canDecode(const ReceivedFrame& frame) const {
    const auto header = PictureHeader::read(frame.data);
    if (!header || header->keyFrame)
        return header.has_value();
    const bool follows = frame.firstSequence == static_cast<uint16_t>(_lastSequence + 1);
    return _hasChain && (follows || static_cast<uint8_t>(header->temporalReference - _lastNumber) <= _step);
}

bool References::canSkipTo(const ReceivedFrame& frame) const {
    const auto header = PictureHeader::read(frame.data);
    return header && header->keyFrame;
}

void References::onDecoded(const ReceivedFrame& frame) {
    const auto header = PictureHeader::read(frame.data).value();
    const auto step = static_cast<uint8_t>(header.temporalReference - _lastNumber);
    if (_hasChain && !header.keyFrame && step > 0)
        _step = std::min(_step, step);
    _hasChain = true;
    _lastSequence = frame.lastSequence;
    _lastNumber = header.temporalReference;
}

} // namespace qivmme::h263
