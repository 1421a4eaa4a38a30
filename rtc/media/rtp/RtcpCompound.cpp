#include "rtc/media/rtp/RtcpCompound.h"

#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"
#include "rtc/src/toolbox/Endian.h"

#include <bit>

namespace qivmme::rtp {
namespace {

enum PacketType : uint8_t { Sr = 200, Rr, Sdes, Bye, App, TransportFeedback, PayloadFeedback };
enum TransportFormat : uint8_t { GenericNack = 1, Tmmbr = 3, Tmmbn = 4 };
enum PayloadFormat : uint8_t { Pli = 1, Sli = 2, Rpsi = 3, Fir = 4, ApplicationLayer = 15 };

constexpr uint8_t CnameItem = 1;
constexpr std::string_view RembName = "REMB";
constexpr size_t MaxCount = 31;
constexpr int TmmbrMantissaBits = 17;
constexpr int RembMantissaBits = 18;
constexpr int TmmbrOverheadBits = 9;
constexpr uint32_t IpUdpRtpOverhead = 40;

/// A rate as six bits of exponent above its mantissa.
uint32_t packRate(uint32_t bps, int mantissaBits) {
    const int exponent = std::max(0, static_cast<int>(std::bit_width(bps)) - mantissaBits);
    return static_cast<uint32_t>(exponent) << mantissaBits | bps >> exponent;
}

uint32_t unpackRate(uint32_t packed, int mantissaBits) {
    const uint64_t mantissa = packed & ((1u << mantissaBits) - 1);
    return static_cast<uint32_t>(std::min<uint64_t>(mantissa << std::min(packed >> mantissaBits, 32u), UINT32_MAX));
}

void readBlocks(rtc::ByteReader& in, int count, RtcpCompound& compound) {
    for (int i = 0; i < count; ++i)
        compound.reportBlocks.push_back(
            {in.u32(), in.u8(), static_cast<int32_t>(in.u24() << 8) >> 8, in.u32(), in.u32(), in.u32(), in.u32()});
}

void readCname(rtc::ByteReader& in, RtcpCompound& compound) {
    while (const uint8_t item = in.atEnd() ? 0 : in.u8()) {
        const std::string_view text = in.text(in.u8());
        if (item == CnameItem)
            compound.cname = text;
    }
}

void readTransportFeedback(rtc::ByteReader& in, int format, RtcpCompound& compound) {
    const uint32_t mediaSsrc = in.u32();
    if (format == GenericNack) {
        Nack nack{mediaSsrc, {}};
        while (!in.atEnd()) {
            const uint16_t first = in.u16();
            const uint32_t lost = uint32_t{in.u16()} << 1 | 1;
            for (int bit = 0; bit <= 16; ++bit)
                if (lost >> bit & 1)
                    nack.sequences.push_back(static_cast<uint16_t>(first + bit));
        }
        compound.nacks.push_back(std::move(nack));
    } else if ((format == Tmmbr || format == Tmmbn) && !in.atEnd()) {
        (format == Tmmbr ? compound.tmmbr : compound.tmmbn) =
            RateLimit{in.u32(), unpackRate(in.u32() >> TmmbrOverheadBits, TmmbrMantissaBits)};
    }
}

ReferenceSelection readReferenceSelection(rtc::ByteReader& in, uint32_t mediaSsrc) {
    const size_t paddingLength = in.u8() / 8;
    const uint8_t payloadType = in.u8();
    if (paddingLength > in.remaining())
        in.fail();
    const rtc::ByteSpan picture = in.bytes(in.remaining() - paddingLength);
    in.skip(paddingLength);
    return {mediaSsrc, payloadType, {picture.begin(), picture.end()}};
}

void readPayloadFeedback(rtc::ByteReader& in, int format, RtcpCompound& compound) {
    const uint32_t mediaSsrc = in.u32();
    if (format == Pli || format == Sli) {
        compound.pictureLoss = mediaSsrc;
    } else if (format == Rpsi) {
        compound.referenceSelection = readReferenceSelection(in, mediaSsrc);
    } else if (format == Fir) {
        compound.fullIntraRequest = FullIntraRequest{in.u32(), in.u8()};
    } else if (format == ApplicationLayer && in.remaining() >= 8 && in.text(4) == RembName) {
        const int sources = in.u8();
        const uint32_t bps = unpackRate(in.u24(), RembMantissaBits);
        compound.remb = RateLimit{sources > 0 ? in.u32() : 0, bps};
    }
}

/// `count` is the header's field of five bits, which some types use for a format or a subtype.
void readPacket(rtc::ByteReader& in, uint8_t type, uint8_t count, uint32_t ssrc, RtcpCompound& compound) {
    switch (type) {
    case Sr:
        compound.senderReports.push_back({ssrc, in.u64(), in.u32(), in.u32(), in.u32()});
        [[fallthrough]];
    case Rr:
        return readBlocks(in, count, compound);
    case Sdes:
        return readCname(in, compound);
    case Bye:
        compound.bye = true;
        return;
    case App: {
        const uint32_t name = in.u32();
        const rtc::ByteSpan data = in.rest();
        return compound.apps.push_back({count, name, {data.begin(), data.end()}});
    }
    case TransportFeedback:
        return readTransportFeedback(in, count, compound);
    case PayloadFeedback:
        return readPayloadFeedback(in, count, compound);
    }
}

/// Appends one packet: its head, what `writeBody` adds, and zeros up to a whole word.
template <class Body>
void writePacket(rtc::Bytes& datagram, PacketType type, size_t count, uint32_t ssrc, Body writeBody) {
    const size_t start = datagram.size();
    rtc::ByteWriter out(datagram);
    out.u8(static_cast<uint8_t>(0x80 | (count & MaxCount))).u8(type).u16(0).u32(ssrc);
    writeBody(out);
    out.zeros((4 - datagram.size() % 4) % 4);
    rtc::storeBigEndian(&datagram[start + 2], static_cast<uint16_t>((datagram.size() - start) / 4 - 1));
}

void writeBlocks(rtc::ByteWriter& out, std::span<const ReportBlock> blocks) {
    for (const ReportBlock& block : blocks) {
        out.u32(block.ssrc).u8(block.fractionLost);
        out.u24(static_cast<uint32_t>(std::clamp(block.cumulativeLost, -0x800000, 0x7FFFFF)));
        out.u32(block.extendedHighestSequence).u32(block.jitter);
        out.u32(block.lastSenderReport).u32(block.delaySinceSenderReport);
    }
}

void writeReports(rtc::Bytes& datagram, const RtcpCompound& compound) {
    auto blocks = std::span(compound.reportBlocks).first(std::min(compound.reportBlocks.size(), MaxCount));
    if (compound.senderReports.empty())
        writePacket(datagram, Rr, blocks.size(), compound.ssrc, [&](auto& out) { writeBlocks(out, blocks); });
    for (const SenderReport& report : compound.senderReports) {
        writePacket(datagram, Sr, blocks.size(), report.ssrc, [&](auto& out) {
            out.u64(report.ntpTime).u32(report.rtpTime).u32(report.packets).u32(report.octets);
            writeBlocks(out, blocks);
        });
        blocks = {};
    }
}

void writeNackItems(rtc::ByteWriter& out, const std::vector<uint16_t>& sequences) {
    for (size_t i = 0; i < sequences.size();) {
        const uint16_t first = sequences[i++];
        uint16_t following = 0;
        for (; i < sequences.size(); ++i) {
            const auto bit = static_cast<uint16_t>(sequences[i] - first - 1);
            if (bit >= 16)
                break;
            following |= static_cast<uint16_t>(1 << bit);
        }
        out.u16(first).u16(following);
    }
}

void writeFeedback(rtc::Bytes& datagram, const RtcpCompound& compound) {
    const uint32_t ssrc = compound.ssrc;
    for (const Nack& nack : compound.nacks)
        writePacket(datagram, TransportFeedback, GenericNack, ssrc,
                    [&](auto& out) { writeNackItems(out.u32(nack.ssrc), nack.sequences); });
    if (const auto& source = compound.pictureLoss)
        writePacket(datagram, PayloadFeedback, Pli, ssrc, [&](auto& out) { out.u32(*source); });
    if (const auto& request = compound.fullIntraRequest)
        writePacket(datagram, PayloadFeedback, Fir, ssrc,
                    [&](auto& out) { out.u32(0).u32(request->ssrc).u8(request->number); });
    for (const auto& limit : {std::pair(Tmmbr, compound.tmmbr), std::pair(Tmmbn, compound.tmmbn)})
        if (limit.second)
            writePacket(datagram, TransportFeedback, limit.first, ssrc, [&](auto& out) {
                out.u32(0).u32(limit.second->ssrc);
                out.u32(packRate(limit.second->bps, TmmbrMantissaBits) << TmmbrOverheadBits | IpUdpRtpOverhead);
            });
    if (const auto& limit = compound.remb)
        writePacket(datagram, PayloadFeedback, ApplicationLayer, ssrc, [&](auto& out) {
            out.u32(0).text(RembName).u8(1).u24(packRate(limit->bps, RembMantissaBits)).u32(limit->ssrc);
        });
    if (const auto& selection = compound.referenceSelection)
        writePacket(datagram, PayloadFeedback, Rpsi, ssrc, [&](auto& out) {
            const size_t paddingLength = (4 - (2 + selection->picture.size()) % 4) % 4;
            out.u32(selection->ssrc).u8(static_cast<uint8_t>(8 * paddingLength)).u8(selection->payloadType);
            out.bytes(selection->picture);
        });
}

} // namespace

std::optional<RtcpCompound> RtcpCompound::parse(rtc::ByteSpan datagram) {
    RtcpCompound compound;
    rtc::ByteReader packets(datagram);
    do {
        const bool isFirst = packets.remaining() == datagram.size();
        const uint8_t head = packets.u8();
        const uint8_t type = packets.u8();
        rtc::ByteSpan body = packets.bytes(4 * size_t{packets.u16()});
        const size_t padding = (head & 0x20) && !body.empty() ? body.back() : 0;
        if (!packets.ok() || head >> 6 != 2 || padding > body.size())
            return {};
        rtc::ByteReader in(body.first(body.size() - padding));
        if (in.atEnd())
            continue;
        const uint32_t ssrc = in.u32();
        if (isFirst)
            compound.ssrc = ssrc;
        readPacket(in, type, head & MaxCount, ssrc, compound);
        if (!in.ok())
            return {};
    } while (!packets.atEnd());
    return compound;
}

rtc::Bytes RtcpCompound::write() const {
    rtc::Bytes datagram;
    writeReports(datagram, *this);
    writePacket(datagram, Sdes, 1, ssrc, [&](auto& out) {
        const std::string_view name = std::string_view(cname).substr(0, 255);
        out.u8(CnameItem).u8(static_cast<uint8_t>(name.size())).text(name).u8(0);
    });
    writeFeedback(datagram, *this);
    for (const RtcpApp& app : apps)
        writePacket(datagram, App, app.subtype, ssrc, [&](auto& out) { out.u32(app.name).bytes(app.data); });
    if (bye)
        writePacket(datagram, Bye, 1, ssrc, [](auto&) {});
    return datagram;
}

} // namespace qivmme::rtp
