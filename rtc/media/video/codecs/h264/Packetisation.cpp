#include "rtc/media/video/codecs/h264/Packetisation.h"

#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"

namespace qivmme::h264 {
namespace {

constexpr uint8_t ImportanceMask = 0x60;
constexpr uint8_t FirstFragment = 0x80;
constexpr uint8_t LastFragment = 0x40;
constexpr size_t FragmentHeaderLength = 2;
constexpr size_t UnitLengthField = 2;

uint8_t header(uint8_t importance, NalType type) {
    return (importance & ImportanceMask) | static_cast<uint8_t>(type);
}

void fragment(rtc::ByteSpan unit, size_t maxPayload, std::vector<rtc::Bytes>& payloads) {
    const size_t room = maxPayload - FragmentHeaderLength;
    rtc::ByteReader in(unit.subspan(1));
    uint8_t flags = FirstFragment;
    for (size_t left = (in.remaining() + room - 1) / room; left > 0; --left, flags = 0) {
        rtc::ByteWriter out(payloads.emplace_back());
        out.u8(header(unit[0], NalType::FuA)).u8(flags | (left == 1 ? LastFragment : 0) | (unit[0] & NalTypeMask));
        out.bytes(in.bytes((in.remaining() + left - 1) / left));
    }
}

size_t countThatFit(std::span<const rtc::Bytes> units, size_t maxPayload) {
    size_t length = 1;
    size_t count = 0;
    while (count < units.size() && (length += UnitLengthField + units[count].size()) <= maxPayload)
        ++count;
    return count;
}

rtc::Bytes aggregated(std::span<const rtc::Bytes> units) {
    rtc::Bytes payload{header(0, NalType::StapA)};
    for (const rtc::Bytes& unit : units) {
        payload[0] = std::max(payload[0], header(unit[0], NalType::StapA));
        rtc::ByteWriter(payload).u16(static_cast<uint16_t>(unit.size())).bytes(unit);
    }
    return payload;
}

} // namespace

std::vector<rtc::Bytes> packetise(const std::vector<rtc::Bytes>& units, size_t maxPayload, bool aggregate) {
    std::vector<rtc::Bytes> payloads;
    for (std::span rest(units); !rest.empty();) {
        const size_t count = aggregate ? std::max<size_t>(countThatFit(rest, maxPayload), 1) : 1;
        if (count > 1)
            payloads.push_back(aggregated(rest.first(count)));
        else if (rest[0].size() <= maxPayload)
            payloads.push_back(rest[0]);
        else
            fragment(rest[0], maxPayload, payloads);
        rest = rest.subspan(count);
    }
    return payloads;
}

bool mayStartFrame(rtc::ByteSpan payload) {
    rtc::ByteReader in(payload);
    uint8_t unitHeader = in.u8();
    if (nalType(unitHeader) == NalType::StapA) {
        in.skip(UnitLengthField);
        unitHeader = in.u8();
    } else if (nalType(unitHeader) == NalType::FuA) {
        unitHeader = in.u8();
        if (!(unitHeader & FirstFragment))
            return false;
    }
    // A slice begins with the number of its first macroblock, and 0 is coded as a single 1.
    return !isSlice(nalType(unitHeader)) || (in.u8() & 0x80);
}

bool depacketise(rtc::ByteSpan payload, rtc::Bytes& stream) {
    rtc::ByteReader in(payload);
    const uint8_t first = in.u8();
    if (nalType(first) == NalType::StapA) {
        while (!in.atEnd())
            appendWithStartCode(stream, in.bytes(in.u16()));
    } else if (nalType(first) == NalType::FuA) {
        const uint8_t flags = in.u8();
        if (flags & FirstFragment)
            rtc::ByteWriter(stream).u32(1).u8(header(first, nalType(flags)));
        rtc::ByteWriter(stream).bytes(in.rest());
    } else if (nalType(first) < NalType::StapA) {
        appendWithStartCode(stream, payload);
    } else {
        in.fail();
    }
    return in.ok();
}

} // namespace qivmme::h264
