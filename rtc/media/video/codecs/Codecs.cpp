#include "rtc/media/video/codecs/Codecs.h"

#include "rtc/media/video/codecs/h263/H263.h"
#include "rtc/media/video/codecs/h264/H264.h"
#include "rtc/media/video/codecs/vp8/Vp8.h"

#include <algorithm>

namespace qivmme {

std::span<const ListedCodec> listedCodecs() {
    static const std::array codecs{
        ListedCodec{VideoCodecType::H264, "H264", 121, &h264::plainCoding()},
        ListedCodec{VideoCodecType::H264Svc, "H264-SVC", 125, &h264::layeredCoding()},
        ListedCodec{VideoCodecType::Vp8, "VP8", 122, &vp8::coding()},
        ListedCodec{VideoCodecType::H263, "H263", 34, &h263::coding()},
        ListedCodec{VideoCodecType::I420, "I420", 120},
        ListedCodec{VideoCodecType::Red, "red", 124},
        ListedCodec{VideoCodecType::Ulpfec, "ulpfec", 123},
    };
    return codecs;
}

const ListedCodec* findCodec(VideoCodecType type) {
    const auto codecs = listedCodecs();
    const auto found = std::ranges::find(codecs, type, &ListedCodec::type);
    return found == codecs.end() ? nullptr : &*found;
}

const Coding* codingOf(VideoCodecType type) {
    const ListedCodec* const listed = findCodec(type);
    return listed ? listed->coding : nullptr;
}

} // namespace qivmme
