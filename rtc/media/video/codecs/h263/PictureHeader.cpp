#include "rtc/media/video/codecs/h263/PictureHeader.h"

#include "rtc/src/toolbox/Bits.h"

namespace qivmme::h263 {

std::optional<PictureHeader> PictureHeader::read(rtc::ByteSpan picture) {
    constexpr uint32_t StartCode = 0b10'0000;
    rtc::BitReader in(picture);
    if (in.bits(22) != StartCode)
        return {};
    PictureHeader header;
    header.temporalReference = static_cast<uint8_t>(in.bits(8));
    in.skip(5);
    header.sourceFormat = static_cast<uint8_t>(in.bits(3));
    header.keyFrame = !in.flag();
    header.options = static_cast<uint8_t>(in.bits(3));
    return in.ok() ? std::optional(header) : std::nullopt;
}

} // namespace qivmme::h263
