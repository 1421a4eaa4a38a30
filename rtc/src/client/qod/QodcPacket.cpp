#include "rtc/src/client/qod/QodcPacket.h"

#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"

#include <bit>

namespace rtc::qod {
namespace {

enum ItemType : uint8_t {
    SenderReportItem = 1,
    ReceiverReportItem = 2,
    KeyFrameItem = 3,
    BitrateItem = 4,
    WadItem = 7,
    WadAckItem = 8,
    NackItem = 9,
    AppDataItem = 10,
};

constexpr size_t MaxDatagram = 1399;
/// A first length byte from here on begins the two-byte form, whose low ten bits are the length.
constexpr size_t LongLength = 252;
constexpr size_t MaxValue = 1023;
constexpr size_t BlockSize = 20;
constexpr size_t MaxNackPairs = 62;
constexpr uint32_t BlockFollows = 0x8000'0000;
constexpr uint16_t AppTypeMask = 0x3fff;

ReportBlock readBlock(ByteReader& in) {
    return {in.u8(), in.u24(), in.u32(), in.u32(), in.u32(), in.u32()};
}

void writeBlock(ByteWriter& out, const ReportBlock& block) {
    out.u8(block.fractionLost).u24(block.cumulativeLost).u32(block.extendedHighestSeq).u32(block.jitterMs);
    out.u32(block.lastSenderReport).u32(block.delaySinceLastSenderReport);
}

void readSenderReport(ByteReader& in, QodcInfo& info) {
    const uint32_t first = in.u32();
    const SenderReport report{first & ~BlockFollows, in.u32(), in.u32()};
    if (in.ok())
        info.senderReport = report;
    if (first & BlockFollows && in.remaining() >= BlockSize)
        info.reportBlock = readBlock(in);
}

/// Each pair acknowledges up to its number and the part of its mask that is set; the item counts as the newest of them.
WadAck readWadAck(ByteReader& in) {
    WadAck ack{static_cast<uint16_t>(in.u16() & AppTypeMask)};
    for (bool first = true; in.remaining() >= 4; first = false) {
        const uint16_t base = in.u16();
        const uint16_t seq = base + 16 - std::countr_zero(in.u16());
        if (first || seq > ack.seq || (seq < 255 && ack.seq > 0xff00))
            ack.seq = seq;
    }
    return ack;
}

void readNacks(ByteReader& in, std::vector<uint16_t>& nacks) {
    while (in.remaining() >= 4) {
        const uint16_t base = in.u16();
        const uint32_t missing = in.u16() << 1 | 1;
        for (int offset = 0; offset <= 16 && nacks.size() < QodcInfo::MaxNacks; ++offset) {
            if (missing >> offset & 1)
                nacks.push_back(base + offset);
        }
    }
}

void writeNacks(ByteWriter& out, std::span<const uint16_t> nacks) {
    for (size_t pairs = 0; !nacks.empty() && pairs < MaxNackPairs; ++pairs) {
        const uint16_t base = nacks.front();
        uint16_t mask = 0;
        // A pair covers 15 further numbers, and doesn't reach across the wrap.
        const uint16_t limit = base + 16;
        for (nacks = nacks.subspan(1); !nacks.empty() && nacks[0] > base && nacks[0] < limit; nacks = nacks.subspan(1))
            mask |= 1 << (nacks[0] - base - 1);
        out.u16(base).u16(mask);
    }
}

void readItem(uint8_t type, ByteSpan value, QodcInfo& info) {
    ByteReader in(value);
    const auto rest = [&in] {
        const ByteSpan bytes = in.rest();
        return Bytes(bytes.begin(), bytes.end());
    };
    if (type == SenderReportItem) {
        readSenderReport(in, info);
    } else if (type == ReceiverReportItem && value.size() >= BlockSize) {
        info.reportBlock = readBlock(in);
    } else if (type == KeyFrameItem && value.size() >= 3) {
        info.keyFrameRequest = {in.u16(), static_cast<PacketType>(value[2] >> 4), static_cast<uint8_t>(value[2] & 15)};
    } else if (type == BitrateItem && value.size() >= 4) {
        info.bitrate = in.u32();
    } else if (type == WadItem && value.size() >= 4) {
        info.wad = Wad{static_cast<uint16_t>(in.u16() & AppTypeMask), in.u16(), rest()};
    } else if (type == WadAckItem && value.size() >= 6) {
        info.wadAck = readWadAck(in);
    } else if (type == NackItem) {
        readNacks(in, info.nacks);
    } else if (type == AppDataItem) {
        info.appData = rest();
    }
}

/// Appends the item whose value `write` writes, if it fits.
template <class Write>
void addItem(Bytes& datagram, ItemType type, const Write& write) {
    std::array<uint8_t, MaxValue> buffer;
    ByteWriter value(buffer);
    write(value);
    const bool isLong = value.size() >= LongLength;
    if (!value.ok() || datagram.size() + 2 + isLong + value.size() > MaxDatagram)
        return;
    ByteWriter out(datagram);
    out.u8(type);
    if (isLong)
        out.u16(LongLength << 8 | value.size());
    else
        out.u8(value.size());
    out.bytes(value.written());
}

} // namespace

LayerRequest LayerRequest::decode(ByteSpan data) {
    std::array<uint8_t, 5> bytes{};
    std::copy_n(data.begin(), std::min(data.size(), bytes.size()), bytes.begin());
    LayerRequest request{ByteReader(bytes).u16(), {}, (bytes[4] & 0x80) != 0};
    for (size_t layer = 0; layer < request.levels.size(); ++layer)
        request.levels[layer] = bytes[2 + layer / 2] >> (layer % 2 ? 0 : 4) & 15;
    return request;
}

Bytes LayerRequest::encode() const {
    Bytes data;
    ByteWriter out(data);
    out.u16(toIndex).u8(levels[0] << 4 | (levels[1] & 15)).u8(levels[2] << 4 | (levels[3] & 15)).u8(needIDR ? 0x80 : 0);
    return data;
}

std::optional<QodcInfo> parseQodc(ByteSpan datagram) {
    const auto senderIndex = ParseQodcHeader(datagram);
    if (!senderIndex)
        return std::nullopt;
    QodcInfo info{*senderIndex};
    for (ByteReader in(datagram.subspan(ControlHeaderSize)); in.remaining() >= 2;) {
        const uint8_t type = in.u8();
        size_t length = in.u8();
        if (length >= LongLength)
            length = (length << 8 | in.u8()) & MaxValue;
        const ByteSpan value = in.bytes(length);
        if (!in.ok())
            return std::nullopt;
        readItem(type, value, info);
    }
    return info;
}

std::optional<Bytes> buildQodc(const QodcInfo& info) {
    if (info.wad && info.wad->data.size() > Wad::MaxData)
        return std::nullopt;
    Bytes datagram;
    ByteWriter(datagram).u16(info.senderIndex).u8(static_cast<uint8_t>(PacketType::Control));

    if (const auto& report = info.senderReport) {
        addItem(datagram, SenderReportItem, [&](ByteWriter& out) {
            out.u32((report->packets & ~BlockFollows) | (info.reportBlock ? BlockFollows : 0));
            out.u32(report->bytes).u32(report->time);
            if (info.reportBlock)
                writeBlock(out, *info.reportBlock);
        });
    } else if (info.reportBlock) {
        addItem(datagram, ReceiverReportItem, [&](ByteWriter& out) { writeBlock(out, *info.reportBlock); });
    }
    if (const auto& request = info.keyFrameRequest) {
        addItem(datagram, KeyFrameItem, [&](ByteWriter& out) {
            out.u16(request->targetIndex).u8(static_cast<uint8_t>(request->streamType) << 4 | (request->counter & 15));
        });
    }
    if (const auto& wad = info.wad) {
        addItem(datagram, WadItem,
                [&](ByteWriter& out) { out.u16(wad->appType & AppTypeMask).u16(wad->seq).bytes(wad->data); });
    }
    if (const auto& ack = info.wadAck)
        addItem(datagram, WadAckItem,
                [&](ByteWriter& out) { out.u16(ack->appType & AppTypeMask).u16(ack->seq).u16(0); });
    if (info.bitrate)
        addItem(datagram, BitrateItem, [&](ByteWriter& out) { out.u32(*info.bitrate); });
    if (!info.nacks.empty())
        addItem(datagram, NackItem, [&](ByteWriter& out) { writeNacks(out, info.nacks); });
    if (info.appData)
        addItem(datagram, AppDataItem, [&](ByteWriter& out) { out.bytes(*info.appData); });
    return datagram;
}

} // namespace rtc::qod
