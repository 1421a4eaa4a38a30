#include "rtc/media/rtp/RtpPacket.h"

#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"
#include "rtc/src/toolbox/Endian.h"

namespace qivmme::rtp {
namespace {

constexpr uint8_t PaddingBit = 0x20;
constexpr uint8_t ExtensionBit = 0x10;

} // namespace

bool isRtcp(rtc::ByteSpan packet) {
    return packet.size() >= 2 && packet[1] >= 192 && packet[1] <= 223;
}

std::optional<RtpPacket> RtpPacket::parse(rtc::Bytes bytes) {
    RtpPacket packet;
    rtc::ByteReader reader(bytes);
    const uint8_t first = reader.u8();
    reader.skip(FixedHeaderLength - 1 + 4 * (first & 15u));
    if (first & ExtensionBit) {
        const uint16_t profile = reader.u16();
        const size_t length = reader.bytes(4 * size_t{reader.u16()}).size();
        packet._elementsLength = profile == OneByteExtensionProfile ? length : 0;
    }
    if (!reader.ok() || first >> 6 != 2 || bytes.size() > MaxPacketLength)
        return {};
    const size_t padding = first & PaddingBit ? bytes.back() : 0;
    if (padding > reader.remaining())
        return {};
    packet._headerLength = bytes.size() - reader.remaining();
    packet._payloadLength = reader.remaining() - padding;
    packet._bytes = std::move(bytes);
    return packet;
}

uint16_t RtpPacket::sequence() const {
    return rtc::loadBigEndian<uint16_t>(&_bytes[2]);
}

uint32_t RtpPacket::timestamp() const {
    return rtc::loadBigEndian<uint32_t>(&_bytes[4]);
}

uint32_t RtpPacket::ssrc() const {
    return rtc::loadBigEndian<uint32_t>(&_bytes[8]);
}

ExtensionValues RtpPacket::extensions(const ExtensionMap& map) const {
    return ParseHeaderExtensionElements(map, rtc::ByteSpan(_bytes).first(_headerLength).last(_elementsLength));
}

RtpPacket RtpPacket::withPayload(uint8_t payloadType, rtc::ByteSpan payload) const {
    RtpPacket packet;
    packet._bytes.reserve(_headerLength + payload.size());
    rtc::ByteWriter(packet._bytes).bytes(rtc::ByteSpan(_bytes).first(_headerLength)).bytes(payload);
    packet._bytes[0] &= ~PaddingBit;
    packet._bytes[1] = static_cast<uint8_t>(marker() << 7 | (payloadType & 0x7F));
    packet._headerLength = _headerLength;
    packet._payloadLength = payload.size();
    packet._elementsLength = _elementsLength;
    return packet;
}

void RtpPacket::setSequence(uint16_t sequence) {
    rtc::storeBigEndian(&_bytes[2], sequence);
}

void RtpPacket::setSsrc(uint32_t ssrc) {
    rtc::storeBigEndian(&_bytes[8], ssrc);
}

} // namespace qivmme::rtp
