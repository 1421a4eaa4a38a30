#include "rtc/media/video/codecs/Coding.h"

namespace qivmme {

void Coding::fitSize(int&, int&) const {}

size_t Coding::maxUnitLength(const VideoCodec&, size_t) const {
    return 0;
}

rtc::Bytes Coding::join(const std::vector<rtc::Bytes>& units) const {
    rtc::Bytes frame;
    for (const rtc::Bytes& unit : units)
        frame.insert(frame.end(), unit.begin(), unit.end());
    return frame;
}

int Coding::spatialLayer(rtc::ByteSpan) const {
    return 0;
}

rtc::Bytes Coding::nameOfFrame(rtc::ByteSpan) const {
    return {};
}

} // namespace qivmme
