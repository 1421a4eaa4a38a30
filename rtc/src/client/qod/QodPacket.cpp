#include "rtc/src/client/qod/QodPacket.h"

#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"

namespace rtc::qod {
namespace {

/// Set in the length field when its other bits give the payload's length.
constexpr uint16_t ExplicitLength = 0x8000;

PacketType typeOf(ByteSpan datagram) {
    return static_cast<PacketType>(datagram[2] & 15);
}

ByteWriter& writeHeader(ByteWriter& out, const QodHeader& header, uint16_t lengthField) {
    out.u16(header.senderIndex).u8(header.layerId << 4 | (static_cast<uint8_t>(header.type) & 15)).u8(header.flagByte);
    return out.u32(header.sendTime).u16(header.seq).u16(lengthField);
}

} // namespace

bool IsQodcPacket(ByteSpan datagram) {
    return datagram.size() >= ControlHeaderSize && typeOf(datagram) == PacketType::Control;
}

bool IsQodPacket(ByteSpan datagram) {
    return datagram.size() >= HeaderSize && typeOf(datagram) != PacketType::Control &&
           typeOf(datagram) <= PacketType::Padding;
}

std::optional<uint16_t> ParseQodcHeader(ByteSpan datagram) {
    return IsQodcPacket(datagram) ? std::optional(ByteReader(datagram).u16()) : std::nullopt;
}

std::optional<QodHeaderInfo> ParseQodHeader(ByteSpan datagram) {
    if (!IsQodPacket(datagram))
        return std::nullopt;
    ByteReader in(datagram);
    QodHeaderInfo header;
    header.senderIndex = in.u16();
    header.layerId = in.u8() >> 4;
    header.type = typeOf(datagram);
    header.flagByte = in.u8();
    header.sendTime = in.u32();
    header.seq = in.u16();
    const uint16_t lengthField = in.u16();
    header.payloadLength = lengthField & ExplicitLength ? lengthField - ExplicitLength : in.remaining();
    return header.payloadLength <= in.remaining() ? std::optional(header) : std::nullopt;
}

ByteSpan writeQodPacket(const QodHeader& header, ByteSpan payload, PacketBuffer& buffer) {
    ByteWriter out(buffer);
    return writeHeader(out, header, 0).bytes(payload).written();
}

Bytes buildPadding(uint16_t senderIndex, uint32_t sendTime, uint16_t payloadLength) {
    Bytes packet;
    ByteWriter out(packet);
    writeHeader(out, {.senderIndex = senderIndex, .sendTime = sendTime}, payloadLength).zeros(payloadLength);
    return packet;
}

} // namespace rtc::qod
