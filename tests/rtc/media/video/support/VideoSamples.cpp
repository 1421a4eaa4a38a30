#include "tests/rtc/media/video/support/VideoSamples.h"

#include <algorithm>
#include <libyuv/compare.h>

namespace support {

using namespace qivmme;

VideoCodec plainCodec(int width, int height, uint32_t kbps) {
    return {VideoCodecType::H264, "H264", PlainPayloadType, width, height, kbps, kbps, kbps, 30};
}

VideoCodec vp8Codec(int width, int height, uint32_t kbps) {
    return {VideoCodecType::Vp8, "VP8", Vp8PayloadType, width, height, kbps, kbps, kbps, 30};
}

VideoCodec h263Codec(int width, int height, uint32_t kbps) {
    return {VideoCodecType::H263, "H263", H263PayloadType, width, height, kbps, kbps, kbps, 30};
}

VideoCodec roomCodec(int layers) {
    VideoCodec codec{VideoCodecType::H264Svc, "H264-SVC", LayeredPayloadType};
    codec.svc.temporalLayers = 4;
    codec.svc.spatialLayers = layers;
    codec.svc.layers = {{{160, 90, 15, 48'400}, {320, 180, 15, 144'160}, {640, 360, 30, 607'440}}};
    uint32_t bps = 0;
    for (const SpatialLayer& layer : std::span(codec.svc.layers).first(static_cast<size_t>(layers))) {
        bps += layer.bitrateBps;
        codec.width = layer.width;
        codec.height = layer.height;
        codec.maxFrameRate = static_cast<int>(layer.frameRate);
    }
    codec.startBitrate = codec.minBitrate = codec.maxBitrate = bps / 1000;
    return codec;
}

double psnr(const I420Frame& a, const I420Frame& b) {
    if (a.bytes().size() != b.bytes().size())
        return 0;
    const size_t count = a.bytes().size();
    return libyuv::SumSquareErrorToPsnr(libyuv::ComputeSumSquareError(a.y(), b.y(), static_cast<int>(count)), count);
}

I420Frame grainy(I420Frame frame, unsigned seed) {
    const I420Frame::Planes planes = frame.edit();
    for (uint8_t* luma = planes.y; luma != planes.u; ++luma) {
        seed = seed * 1'103'515'245 + 12'345;
        *luma = static_cast<uint8_t>(*luma + (seed >> 29) - 4);
    }
    return frame;
}

I420Frame flatPicture(int width, int height, uint8_t luma) {
    I420Frame frame = I420Frame::black(width, height);
    std::fill_n(frame.edit().y, width * height, luma);
    return frame;
}

} // namespace support
