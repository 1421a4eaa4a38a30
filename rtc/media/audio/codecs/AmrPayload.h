#pragma once

#include "rtc/media/api/VoiceTypes.h"
#include "rtc/src/toolbox/Bytes.h"

namespace qivmme::audio {

enum class AmrBand { Narrow, Wide };

/// 20 ms in the storage format of RFC 4867, which the codecs use too: a byte with type and quality, then the bits.
using AmrFrame = rtc::Bytes;

constexpr int AmrNoData = 15;

constexpr int amrFrameType(uint8_t firstByte) {
    return firstByte >> 3 & 0xF;
}
/// None for a type that the band doesn't have.
std::optional<int> amrFrameBits(AmrBand band, int type);
/// The type of the frames that describe a pause. All below it are speech, in rising order of their rates.
constexpr int amrPauseType(AmrBand band) {
    return band == AmrBand::Narrow ? 8 : 9;
}

/// The RTP payload of RFC 4867, without interleaving and checksums.
rtc::Bytes writeAmrPayload(AmrBand band, AmrFormat format, std::span<const AmrFrame> frames);
/// No frames for a malformed payload.
std::vector<AmrFrame> parseAmrPayload(AmrBand band, AmrFormat format, rtc::ByteSpan payload);

} // namespace qivmme::audio
