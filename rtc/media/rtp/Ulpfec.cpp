#include "rtc/media/rtp/Ulpfec.h"

#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"
#include "rtc/src/toolbox/Endian.h"

#include <bit>

namespace qivmme::rtp {
namespace {

constexpr size_t ShortMaskBits = 16;
constexpr size_t LongMaskBits = 48;
constexpr uint8_t LongMaskFlag = 0x40;
constexpr size_t MaxKeptMedia = 512;
constexpr size_t MaxKeptParities = 128;

// A parity is laid out as the FEC header is: the first 8 bytes of the RTP header, the length of what follows the fixed
// header, and then that itself.
constexpr size_t RtpFieldsLength = 8;
constexpr size_t FecHeaderLength = 10;

void addToParity(rtc::Bytes& parity, const RtpPacket& packet) {
    const rtc::Bytes& bytes = packet.bytes();
    const size_t length = bytes.size() - FixedHeaderLength;
    parity.resize(std::max(parity.size(), FecHeaderLength + length));
    for (size_t i = 0; i < RtpFieldsLength; ++i)
        parity[i] ^= bytes[i];
    parity[RtpFieldsLength] ^= static_cast<uint8_t>(length >> 8);
    parity[RtpFieldsLength + 1] ^= static_cast<uint8_t>(length);
    for (size_t i = 0; i < length; ++i)
        parity[FecHeaderLength + i] ^= bytes[FixedHeaderLength + i];
}

/// Protects every `step`th packet of the group, from its first on.
rtc::Bytes makePayload(std::span<const RtpPacket> group, size_t step) {
    rtc::Bytes parity;
    uint64_t mask = 0;
    for (size_t i = 0; i < group.size(); i += step) {
        addToParity(parity, group[i]);
        mask |= uint64_t{1} << (LongMaskBits - 1 - i);
    }
    const bool longMask = static_cast<uint32_t>(mask) != 0;
    parity[0] = static_cast<uint8_t>((parity[0] & 0x3F) | (longMask ? LongMaskFlag : 0));
    rtc::storeBigEndian(&parity[2], group.front().sequence());

    const rtc::ByteSpan body = rtc::ByteSpan(parity).subspan(FecHeaderLength);
    rtc::Bytes payload;
    rtc::ByteWriter out(payload);
    out.bytes(rtc::ByteSpan(parity).first(FecHeaderLength));
    out.u16(static_cast<uint16_t>(body.size())).u16(static_cast<uint16_t>(mask >> 32));
    if (longMask)
        out.u32(static_cast<uint32_t>(mask));
    out.bytes(body);
    return payload;
}

} // namespace

std::vector<rtc::Bytes> makeUlpfec(std::span<const RtpPacket> packets, uint8_t factor) {
    std::vector<rtc::Bytes> payloads;
    for (size_t start = 0; start < packets.size(); start += LongMaskBits) {
        const auto group = packets.subspan(start, std::min(LongMaskBits, packets.size() - start));
        const size_t count = (group.size() * factor + 254) / 255;
        for (size_t i = 0; i < count; ++i)
            payloads.push_back(makePayload(group.subspan(i), count));
    }
    return payloads;
}

void UlpfecDecoder::Parity::takeOut(const RtpPacket& packet) {
    const auto offset = static_cast<uint16_t>(packet.sequence() - base);
    if (packet.ssrc() != ssrc || offset >= LongMaskBits || !(missing >> offset & 1))
        return;
    missing &= ~(uint64_t{1} << offset);
    const size_t protectedLength = bits.size();
    addToParity(bits, packet);
    bits.resize(protectedLength);
}

std::optional<RtpPacket> UlpfecDecoder::Parity::rebuild() const {
    rtc::ByteReader in(bits);
    rtc::Bytes bytes;
    rtc::ByteWriter out(bytes);
    out.u8(0x80 | (in.u8() & 0x3F)).u8(in.u8());
    in.skip(2);
    out.u16(static_cast<uint16_t>(base + std::countr_zero(missing))).u32(in.u32()).u32(ssrc);
    out.bytes(in.bytes(in.u16()));
    return in.ok() ? RtpPacket::parse(std::move(bytes)) : std::nullopt;
}

std::vector<RtpPacket> UlpfecDecoder::addMedia(const RtpPacket& packet) {
    keep(packet);
    return rebuildAll();
}

std::vector<RtpPacket> UlpfecDecoder::addFec(uint32_t ssrc, rtc::ByteSpan payload) {
    rtc::ByteReader in(payload);
    const rtc::ByteSpan header = in.bytes(FecHeaderLength);
    const size_t length = in.u16();
    uint64_t mask = uint64_t{in.u16()} << (LongMaskBits - ShortMaskBits);
    if (in.ok() && (header[0] & LongMaskFlag))
        mask |= in.u32();
    const rtc::ByteSpan body = in.bytes(length);
    if (!in.ok())
        return {};

    Parity parity{ssrc, rtc::loadBigEndian<uint16_t>(&header[2])};
    for (size_t offset = 0; offset < LongMaskBits; ++offset)
        parity.missing |= (mask >> (LongMaskBits - 1 - offset) & 1) << offset;
    rtc::ByteWriter(parity.bits).bytes(header).bytes(body);
    for (const RtpPacket& packet : _media)
        parity.takeOut(packet);
    _parities.push_back(std::move(parity));
    if (_parities.size() > MaxKeptParities)
        _parities.pop_front();
    return rebuildAll();
}

void UlpfecDecoder::keep(const RtpPacket& packet) {
    for (Parity& parity : _parities)
        parity.takeOut(packet);
    _media.push_back(packet);
    if (_media.size() > MaxKeptMedia)
        _media.pop_front();
}

std::vector<RtpPacket> UlpfecDecoder::rebuildAll() {
    std::vector<RtpPacket> rebuilt;
    for (;;) {
        const auto solved =
            std::ranges::find_if(_parities, [](auto& held) { return std::popcount(held.missing) <= 1; });
        if (solved == _parities.end())
            return rebuilt;
        auto packet = solved->missing ? solved->rebuild() : std::nullopt;
        _parities.erase(solved);
        if (packet) {
            keep(*packet);
            rebuilt.push_back(std::move(*packet));
        }
    }
}

} // namespace qivmme::rtp
