#include "rtc/media/rtp/extension/ExtensionWriter.h"

#include "rtc/media/api/Trace.h"
#include "rtc/src/toolbox/ByteWriter.h"
#include "rtc/src/toolbox/Endian.h"

namespace qivmme::rtp {
namespace {

constexpr size_t BlockHeadLength = 4;
constexpr int64_t AudioArsIntervalMs = 200;

constexpr size_t inWholeWords(size_t length) {
    return (length + 3) / 4 * 4;
}

} // namespace

int ExtensionWriter::SetRTPApplicationSpecificData(uint8_t subtype, rtc::ByteSpan data, uint8_t repeatCount,
                                                   bool sendNow) {
    Trace::add(TraceModuleCall, TraceModule::RtpRtcp, -1, "SetRTPApplicationSpecificData(Type:%d,length:%d)", subtype,
               static_cast<int>(data.size()));
    if (data.size() > ApplicationItem::MaxLength) {
        Trace::add(TraceError, TraceModule::RtpRtcp, -1, "%s invalid argument", "SetRTPApplicationSpecificData");
        return -1;
    }
    _applicationData.set({subtype, {data.begin(), data.end()}}, repeatCount, sendNow);
    return 0;
}

uint16_t ExtensionWriter::BuildHeaderExtensionBlock(rtc::Bytes& packet, bool marker, const PacketElements& elements,
                                                    int64_t nowMs) {
    const size_t start = packet.size();
    rtc::ByteWriter out(packet);
    out.u16(OneByteExtensionProfile).u16(0);
    for (int id = ExtensionMap::FirstId; id <= ExtensionMap::LastId; ++id)
        if (_map.typeOf(id))
            writeElement(out, id, marker, elements, nowMs);

    const size_t length = inWholeWords(packet.size() - start);
    if (length == BlockHeadLength) {
        packet.resize(start);
        return 0;
    }
    packet.resize(start + length);
    rtc::storeBigEndian(&packet[start + 2], static_cast<uint16_t>((length - BlockHeadLength) / 4));
    return static_cast<uint16_t>(length);
}

void ExtensionWriter::writeElement(rtc::ByteWriter& out, int id, bool marker, const PacketElements& elements,
                                   int64_t nowMs) {
    const auto element = [&](size_t dataLength) -> rtc::ByteWriter& {
        return out.u8(static_cast<uint8_t>(id << 4 | (dataLength - 1)));
    };
    switch (*_map.typeOf(id)) {
    case ExtensionType::TransmissionOffset:
        element(3).u24(_transmissionOffset);
        break;
    case ExtensionType::AudioLevel:
        if (elements.audioLevel)
            element(1).u8(*elements.audioLevel);
        break;
    case ExtensionType::Orientation:
    case ExtensionType::SecondOrientation:
        if (marker && (elements.forceOrientation || _orientation != _sentOrientation)) {
            element(1).u8(_orientation.byte()).zeros(2);
            _sentOrientation = _orientation;
        }
        break;
    case ExtensionType::ApplicationData:
        if (const auto item = _applicationData.next(marker, elements.sendNowPermitted))
            element(1 + item->data.size()).u8(item->subtype).bytes(item->data);
        break;
    case ExtensionType::AudioArs:
        if (_audioArs.bitrateBps != 0 && (!_audioArsSentMs || nowMs - *_audioArsSentMs >= AudioArsIntervalMs)) {
            element(3).u16(static_cast<uint16_t>((_audioArs.bitrateBps + 500) / 1000)).u8(_audioArs.loss);
            _audioArsSentMs = nowMs;
        }
        break;
    case ExtensionType::PictureId:
        if (elements.pictureId)
            element(2).u16(*elements.pictureId).zeros(1);
        break;
    }
}

size_t ExtensionWriter::maxBlockLength() const {
    size_t length = 0;
    for (int id = ExtensionMap::FirstId; id <= ExtensionMap::LastId; ++id)
        if (const auto type = _map.typeOf(id))
            length += type == ExtensionType::ApplicationData ? 2 + ApplicationItem::MaxLength : 4;
    return length == 0 ? 0 : BlockHeadLength + inWholeWords(length);
}

} // namespace qivmme::rtp
