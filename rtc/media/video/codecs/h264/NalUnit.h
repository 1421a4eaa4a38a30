#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <optional>

// The little of H.264's syntax that is needed outside the codec. A unit is a NAL unit without start code.
namespace qivmme::h264 {

enum class NalType : uint8_t { Slice = 1, Idr = 5, Sei = 6, Sps = 7, Pps = 8, Delimiter = 9, StapA = 24, FuA = 28 };

constexpr uint8_t NalTypeMask = 0x1F;

constexpr NalType nalType(uint8_t header) {
    return static_cast<NalType>(header & NalTypeMask);
}

constexpr bool isReference(uint8_t header) {
    return (header & 0x60) != 0;
}

constexpr bool isSlice(NalType type) {
    return type == NalType::Slice || type == NalType::Idr;
}

/// The units of a byte stream, none of them empty. Bytes that don't begin with a start code are one unit.
std::vector<rtc::ByteSpan> splitUnits(rtc::ByteSpan stream);
void appendWithStartCode(rtc::Bytes& stream, rtc::ByteSpan unit);

/// How a frame begins, found without reading it to its end.
struct FrameHead {
    bool hasParameterSet = false;
    /// The first slice and what follows it; empty in a frame without one.
    rtc::ByteSpan slice{};

    bool isKeyFrame() const { return !slice.empty() && nalType(slice[0]) == NalType::Idr; }
};

FrameHead headOf(rtc::ByteSpan frame);

/// What a sequence parameter set says about the headers of its slices.
struct SliceLayout {
    unsigned frameNumBits = 0;
    /// 0 when they carry no picture order count.
    unsigned orderCountBits = 0;
};

std::optional<SliceLayout> sliceLayout(rtc::ByteSpan sps);
std::optional<uint32_t> frameNum(rtc::ByteSpan slice, const SliceLayout& layout);
/// The quantiser at which a slice of our own encoder starts; other streams may have fields that this doesn't know.
int sliceQp(rtc::ByteSpan slice, const SliceLayout& layout);

} // namespace qivmme::h264
