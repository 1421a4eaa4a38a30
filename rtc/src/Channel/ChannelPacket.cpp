#include "rtc/src/Channel/ChannelPacket.h"

#include <algorithm>

namespace Common::channel {
namespace {

constexpr int HeaderSize = 8;
/// No true mask looks like this: its leading zero bytes would have been dropped.
constexpr std::array<uint8_t, 4> ResetMask{};

int echoSize(Mode mode) {
    return mode == Mode::Realtime ? WordSize : 0;
}

} // namespace

std::optional<Reference> Reference::read(Bytes body) {
    if (body.size() < WordSize)
        return std::nullopt;
    const uint16_t word = fromWord(body);
    return Reference{static_cast<MsgType>(word >> 14), word & 0x3FFF};
}

std::optional<Datagram> Datagram::parse(Mode mode, const Stream& bytes) {
    const int maskAt = echoSize(mode) + HeaderSize;
    if (bytes.size() < maskAt)
        return std::nullopt;
    const Bytes header = bytes.bytes().subspan(echoSize(mode));
    const int maskSize = header[3] & 0x7F;
    if (bytes.size() < maskAt + maskSize)
        return std::nullopt;

    const AckFields ack{.echoTime = mode == Mode::Realtime ? fromWord(bytes.bytes()) : uint16_t{0},
                        .highest = fromWord(header.subspan(4)),
                        .delivered = fromWord(header.subspan(6)),
                        .fullBeforeMask = (header[3] & 0x80) != 0,
                        .mask = header.subspan(HeaderSize, maskSize)};
    const auto type = static_cast<MsgType>(header[2] >> 5);
    Stream body = bytes;
    body.cutHead(maskAt + maskSize);
    if (body.size() > (type == MSG_TYPE_FEC ? MaxParityBodySize : MaxBodySize))
        return std::nullopt;
    return Datagram{bytes, ack, {fromWord(header), type, static_cast<uint8_t>(header[2] & 0x1F), std::move(body)}};
}

bool Datagram::isReset() const {
    return packet.type == MSG_TYPE_ACK && !ack.fullBeforeMask &&
           std::equal(ack.mask.begin(), ack.mask.end(), ResetMask.begin(), ResetMask.end());
}

int maskRoom(Mode mode, int bodySize) {
    return std::clamp(MaxSentSize - echoSize(mode) - HeaderSize - bodySize, 0, MaxMaskSize);
}

Stream writeDatagram(Mode mode, ChannelPacket& packet, const AckFields& ack, std::initializer_list<Bytes> bodyHeads,
                     Stream rest) {
    const size_t bodyAt = echoSize(mode) + HeaderSize + ack.mask.size();
    size_t size = bodyAt;
    for (const Bytes part : bodyHeads)
        size += part.size();

    Stream datagram = std::move(rest);
    auto* out = reinterpret_cast<uint8_t*>(datagram.getHeadBuf(static_cast<int>(size)));
    const auto put = [&out](Bytes bytes) { out = std::copy(bytes.begin(), bytes.end(), out); };
    if (mode == Mode::Realtime)
        put(toWord(ack.echoTime));
    put(toWord(packet.seqno));
    *out++ = static_cast<uint8_t>(packet.type << 5 | packet.gap);
    *out++ = static_cast<uint8_t>((ack.fullBeforeMask ? 0x80 : 0) | ack.mask.size());
    put(toWord(ack.highest));
    put(toWord(ack.delivered));
    put(ack.mask);
    for (const Bytes part : bodyHeads)
        put(part);

    packet.body = datagram;
    packet.body.cutHead(static_cast<int>(bodyAt));
    return datagram;
}

Stream makeResetDatagram(Mode mode, Seqno offending) {
    ChannelPacket packet{offending, MSG_TYPE_ACK, 0, {}};
    return writeDatagram(mode, packet, {.highest = offending, .mask = ResetMask}, {}, {});
}

} // namespace Common::channel
