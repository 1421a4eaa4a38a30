#include "rtc/media/video/codecs/h264/NalUnit.h"

#include "rtc/src/toolbox/Bits.h"
#include "rtc/src/toolbox/ByteWriter.h"

namespace qivmme::h264 {
namespace {

constexpr std::string_view StartCode{"\0\0\1", 3};
constexpr uint32_t FirstHighProfile = 100;
constexpr uint32_t PredictedSlice = 0;
constexpr int InitialQp = 26;

/// The first bytes behind the unit's header, without those that only keep start codes out of it.
rtc::Bytes firstFields(rtc::ByteSpan unit) {
    constexpr size_t Enough = 32;
    rtc::Bytes fields;
    for (size_t i = 1; i < std::min(unit.size(), Enough); ++i)
        if (i < 3 || unit[i] != 3 || unit[i - 1] != 0 || unit[i - 2] != 0)
            fields.push_back(unit[i]);
    return fields;
}

/// Reads a slice's header up to its `frame_num`.
uint32_t readSliceType(rtc::BitReader& in) {
    in.golomb(); // first macroblock
    const uint32_t type = in.golomb() % 5;
    in.golomb(); // picture parameter set
    return type;
}

void skipReferenceList(rtc::BitReader& in) {
    constexpr uint32_t EndOfChanges = 3;
    if (in.flag())
        in.golomb(); // its length
    if (in.flag())
        while (in.ok() && in.golomb() != EndOfChanges)
            in.golomb();
}

} // namespace

std::vector<rtc::ByteSpan> splitUnits(rtc::ByteSpan stream) {
    std::vector<rtc::ByteSpan> units;
    std::string_view rest = rtc::asText(stream);
    while (!rest.empty()) {
        const size_t end = std::min(rest.find(StartCode), rest.size());
        const std::string_view unit = rest.substr(0, end);
        if (const size_t last = unit.find_last_not_of('\0'); last != unit.npos)
            units.push_back(rtc::asBytes(unit.substr(0, last + 1)));
        rest.remove_prefix(std::min(end + StartCode.size(), rest.size()));
    }
    return units;
}

FrameHead headOf(rtc::ByteSpan frame) {
    FrameHead head;
    std::string_view rest = rtc::asText(frame);
    while (head.slice.empty() && rest.find(StartCode) != rest.npos) {
        rest.remove_prefix(rest.find(StartCode) + StartCode.size());
        const rtc::ByteSpan unit = rtc::asBytes(rest);
        const NalType type = unit.empty() ? NalType::Delimiter : nalType(unit[0]);
        head.hasParameterSet |= type == NalType::Sps;
        if (isSlice(type))
            head.slice = unit;
    }
    return head;
}

void appendWithStartCode(rtc::Bytes& stream, rtc::ByteSpan unit) {
    rtc::ByteWriter(stream).u32(1).bytes(unit);
}

std::optional<SliceLayout> sliceLayout(rtc::ByteSpan sps) {
    const rtc::Bytes fields = firstFields(sps);
    rtc::BitReader in(fields);
    const uint32_t profile = in.bits(8);
    in.skip(16); // constraints, level
    in.golomb(); // id
    if (profile >= FirstHighProfile) {
        if (in.golomb() == 3) // chroma format
            in.skip(1);
        in.golomb(); // bit depths
        in.golomb();
        in.skip(1);
        if (in.flag()) // scaling lists follow, which we don't read
            return {};
    }
    const uint32_t frameNumBitsAbove4 = in.golomb();
    const bool hasOrderCount = in.golomb() == 0;
    const uint32_t orderCountBitsAbove4 = hasOrderCount ? in.golomb() : 0;
    if (!in.ok() || std::max(frameNumBitsAbove4, orderCountBitsAbove4) > 12)
        return {};
    return SliceLayout{frameNumBitsAbove4 + 4, hasOrderCount ? orderCountBitsAbove4 + 4 : 0};
}

std::optional<uint32_t> frameNum(rtc::ByteSpan slice, const SliceLayout& layout) {
    const rtc::Bytes fields = firstFields(slice);
    rtc::BitReader in(fields);
    readSliceType(in);
    const uint32_t number = in.bits(layout.frameNumBits);
    return in.ok() ? std::optional(number) : std::nullopt;
}

int sliceQp(rtc::ByteSpan slice, const SliceLayout& layout) {
    const rtc::Bytes fields = firstFields(slice);
    rtc::BitReader in(fields);
    const bool isIdr = nalType(slice[0]) == NalType::Idr;
    const bool isPredicted = readSliceType(in) == PredictedSlice;
    in.skip(layout.frameNumBits);
    if (isIdr)
        in.golomb(); // picture id
    in.skip(layout.orderCountBits);
    if (isPredicted)
        skipReferenceList(in);
    if (isReference(slice[0]))
        in.skip(isIdr ? 2 : 1); // the marking of references, which is never adaptive
    return InitialQp + in.signedGolomb();
}

} // namespace qivmme::h264
