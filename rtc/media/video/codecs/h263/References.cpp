#include "rtc/media/video/codecs/h263/References.h"

#include "rtc/media/video/codecs/h263/PictureHeader.h"

#include <algorithm>
#include <utility>

namespace qivmme::h263 {

void References::onWhole(const ReceivedFrame& frame) {
    const auto header = PictureHeader::read(frame.data);
    if (!header)
        return;
    const auto step =
        static_cast<uint8_t>(header->temporalReference - std::exchange(_newestNumber, header->temporalReference));
    if (header->keyFrame || step == 0)
        return;
    ++_stepsSeen;
    _leastStep = std::min(_leastStep, step);
}

bool References::canDecode(const ReceivedFrame& frame) const {
    const auto header = PictureHeader::read(frame.data);
    if (!header || header->keyFrame)
        return header.has_value();
    const bool follows = frame.firstSequence == static_cast<uint16_t>(_lastSequence + 1);
    const auto step = static_cast<uint8_t>(header->temporalReference - _lastNumber);
    return _hasChain && (follows || (_stepsSeen > 1 && step <= _leastStep));
}

bool References::canSkipTo(const ReceivedFrame& frame) const {
    const auto header = PictureHeader::read(frame.data);
    return header && header->keyFrame;
}

void References::onDecoded(const ReceivedFrame& frame) {
    _hasChain = true;
    _lastSequence = frame.lastSequence;
    _lastNumber = PictureHeader::read(frame.data).value().temporalReference;
}

} // namespace qivmme::h263
