#include "rtc/media/video/send/FrameSender.h"

#include "rtc/media/rtp/Ulpfec.h"
#include "rtc/media/video/codecs/Codecs.h"
#include "rtc/media/video/send/SendLevels.h"

namespace qivmme {
namespace {

constexpr size_t RedHeaderLength = 1;

uint8_t distance(uint16_t number, uint16_t earlier) {
    return static_cast<uint8_t>(std::min(static_cast<uint16_t>(number - earlier), uint16_t{UINT8_MAX}));
}

} // namespace

void FrameSender::setCodec(const VideoCodec& codec) {
    _codec = codec;
    _coding = codingOf(codec.type);
}

size_t FrameSender::maxPayload() const {
    size_t overhead = _sender.maxOverhead() + _trailerLength;
    // A FEC packet holds a media packet's header extension beside its own.
    if (_fecTypes)
        overhead += RedHeaderLength + rtp::MaxUlpfecHeaderLength + _sender.maxOverhead() - rtp::FixedHeaderLength;
    return _mtu - overhead;
}

FramePlace FrameSender::number(const LayerInfo& layer) {
    Numbering& numbering = _numbering[static_cast<size_t>(layer.spatialLayer)];
    const auto level = static_cast<uint8_t>(layer.temporalLevel);
    const uint16_t number = numbering.next++;
    const uint16_t reference = layer.switchingPoint ? number : numbering.lastUpTo[std::max(level - 1, BaseLevel)];
    std::fill(numbering.lastUpTo.begin() + level, numbering.lastUpTo.end(), number);
    return {
        .keyFrame = layer.switchingPoint,
        .spatialLayer = static_cast<uint8_t>(layer.spatialLayer),
        .temporalLevel = level,
        .number = number,
        .referenceDistance = distance(number, reference),
        .baseDistance = distance(number, numbering.lastUpTo[BaseLevel]),
    };
}

std::vector<rtp::OutgoingPacket> FrameSender::packetise(const EncodedFrame& frame, int64_t nowMs) {
    const FramePlace place = number(frame.layer);
    const auto payloadType = static_cast<uint8_t>(_codec.payloadType);
    rtp::Payload payload{
        .data = {},
        .type = _fecTypes ? _fecTypes->red : payloadType,
        .timestamp = frame.timestamp(),
        .captureMs = frame.captureMs,
        .stream = static_cast<uint8_t>(_coding->isLayered() ? place.spatialLayer << 4 | place.temporalLevel : 0),
        .info = frame.layer.word(),
        .elements = {.forceOrientation = frame.isKeyFrame(), .sendNowPermitted = true, .pictureId = place.number},
    };

    std::vector<rtp::OutgoingPacket> packets;
    std::vector<rtc::Bytes> pieces = _coding->packetise(frame.units, place, _codec, maxPayload());
    for (rtc::Bytes& piece : pieces) {
        if (_fecTypes)
            piece.insert(piece.begin(), payloadType);
        payload.data = piece;
        payload.marker = &piece == &pieces.back();
        packets.push_back(_sender.send(payload, nowMs));
    }

    const uint8_t factor = _fixedFactor.value_or(frame.isKeyFrame() ? _protection.keyFactor : _protection.deltaFactor);
    if (_fecTypes && factor > 0 && frame.layer.temporalLevel == BaseLevel)
        protect(packets, payload, factor, nowMs);
    return packets;
}

void FrameSender::protect(std::vector<rtp::OutgoingPacket>& packets, rtp::Payload payload, uint8_t factor,
                          int64_t nowMs) {
    std::vector<rtp::RtpPacket> unwrapped;
    for (const rtp::OutgoingPacket& outgoing : packets)
        unwrapped.push_back(outgoing.packet.withPayload(static_cast<uint8_t>(_codec.payloadType),
                                                        outgoing.packet.payload().subspan(RedHeaderLength)));
    payload.marker = false;
    payload.elements = {};
    for (rtc::Bytes& data : rtp::makeUlpfec(unwrapped, factor)) {
        data.insert(data.begin(), _fecTypes->ulpfec);
        payload.data = data;
        packets.push_back(_sender.send(payload, nowMs));
        _fecSent.add(data.size(), nowMs);
    }
}

} // namespace qivmme
