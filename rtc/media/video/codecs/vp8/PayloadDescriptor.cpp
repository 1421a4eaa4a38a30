#include "rtc/media/video/codecs/vp8/PayloadDescriptor.h"

namespace qivmme::vp8 {
namespace {

enum FirstOctet : uint8_t { Extended = 0x80, StartOfPartition = 0x10, PartitionMask = 0x0F };
enum Extension : uint8_t { HasPictureId = 0x80, HasBaseIndex = 0x40, HasLayer = 0x20, HasKeyIndex = 0x10 };

constexpr uint8_t LongPictureId = 0x80;
constexpr uint8_t LayerSync = 0x20;

PayloadDescriptor::PictureId readPictureId(rtc::ByteReader& in) {
    const uint8_t first = in.u8();
    if (!(first & LongPictureId))
        return {first, 7};
    return {static_cast<uint16_t>((first & ~LongPictureId) << 8 | in.u8()), 15};
}

} // namespace

PayloadDescriptor PayloadDescriptor::read(rtc::ByteReader& in) {
    const uint8_t first = in.u8();
    const uint8_t extension = first & Extended ? in.u8() : 0;
    PayloadDescriptor descriptor{(first & (StartOfPartition | PartitionMask)) == StartOfPartition};
    if (extension & HasPictureId)
        descriptor.pictureId = readPictureId(in);
    const uint8_t base = extension & HasBaseIndex ? in.u8() : 0;
    const uint8_t layer = extension & (HasLayer | HasKeyIndex) ? in.u8() : 0;
    // Neither says anything without the other.
    if ((extension & HasBaseIndex) && (extension & HasLayer))
        descriptor.layer = Layer{static_cast<uint8_t>(layer >> 6), (layer & LayerSync) != 0, base};
    return descriptor;
}

void PayloadDescriptor::write(rtc::ByteWriter& out) const {
    const uint8_t start = startsFrame ? StartOfPartition : 0;
    if (!pictureId) {
        out.u8(start);
        return;
    }
    out.u8(Extended | start).u8(HasPictureId);
    if (pictureId->bits == 7)
        out.u8(static_cast<uint8_t>(pictureId->number));
    else
        out.u16(static_cast<uint16_t>(LongPictureId << 8 | pictureId->number));
}

} // namespace qivmme::vp8
