#include "rtc/external/src/Mpath/MpathHeader.h"

namespace Mpath {
namespace {

constexpr unsigned TimeUnitMs = 4;
constexpr unsigned TimeMask = 0x3FFF;

} // namespace

void MpathHeader::putBefore(Common::Stream& packet) const {
    packet.putHeadInt(int(unsigned(type) << 30 | unsigned(path) << 28 | (sequence & SequenceMask) << 14 |
                          (timeMs / TimeUnitMs & TimeMask)));
}

std::optional<MpathHeader> MpathHeader::takeFrom(Common::Stream& packet) {
    if (packet.size() < Size)
        return std::nullopt;
    const auto word = rtc::loadBigEndian<unsigned>(packet.bytes().data());
    packet.cutHead(Size);
    return MpathHeader{PacketType(word >> 30), int(word >> 28 & 3), word >> 14 & SequenceMask,
                       (word & TimeMask) * TimeUnitMs};
}

} // namespace Mpath
