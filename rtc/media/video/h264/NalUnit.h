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

constexpr bool isSlice(NalType type) {
    return type == NalType::Slice || type == NalType::Idr;
}

/// The units of a byte stream, none of them empty. Bytes that don't begin with a start code are one unit.
std::vector<rtc::ByteSpan> splitUnits(rtc::ByteSpan stream);
void appendWithStartCode(rtc::Bytes& stream, rtc::ByteSpan unit);

/// How many bits `frame_num` has in the slices that follow this sequence parameter set.
std::optional<unsigned> frameNumBits(rtc::ByteSpan sps);
std::optional<uint32_t> frameNum(rtc::ByteSpan slice, unsigned bits);

} // namespace qivmme::h264
