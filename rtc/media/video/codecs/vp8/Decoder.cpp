#include "rtc/media/video/codecs/vp8/Decoder.h"

#include <vpx/vp8dx.h>
#include <vpx/vpx_decoder.h>

namespace qivmme::vp8 {
namespace {

/// As large as H.264's highest level allows. A frame's own word for its size would take any amount of memory.
constexpr unsigned MaxPixels = 4096 * 2304;

bool hasSensibleSize(rtc::ByteSpan keyFrame) {
    vpx_codec_stream_info_t info{};
    info.sz = sizeof(info);
    return vpx_codec_peek_stream_info(vpx_codec_vp8_dx(), keyFrame.data(), static_cast<unsigned>(keyFrame.size()),
                                      &info) == VPX_CODEC_OK &&
           info.w > 0 && info.h > 0 && info.w * info.h <= MaxPixels;
}

} // namespace

bool Decoder::accepts(rtc::ByteSpan frame) {
    const bool isKeyFrame = !frame.empty() && (frame[0] & 1) == 0;
    if (frame.empty() || (isKeyFrame && !hasSensibleSize(frame)))
        return false;
    return _context.codec.iface || vpx_codec_dec_init(&_context.codec, vpx_codec_vp8_dx(), nullptr, 0) == VPX_CODEC_OK;
}

std::optional<I420Frame> Decoder::decode(rtc::ByteSpan frame) {
    _keepsLastFrame = false;
    int damaged = 0;
    int renewed = 0;
    if (!accepts(frame) ||
        vpx_codec_decode(&_context.codec, frame.data(), static_cast<unsigned>(frame.size()), nullptr, 0) !=
            VPX_CODEC_OK ||
        vpx_codec_control(&_context.codec, VP8D_GET_FRAME_CORRUPTED, &damaged) != VPX_CODEC_OK || damaged != 0)
        return {};
    vpx_codec_control(&_context.codec, VP8D_GET_LAST_REF_UPDATES, &renewed);
    _keepsLastFrame = (renewed & (VP8_GOLD_FRAME | VP8_ALTR_FRAME)) != 0;

    vpx_codec_iter_t next = nullptr;
    const vpx_image_t* const image = vpx_codec_get_frame(&_context.codec, &next);
    if (!image)
        return I420Frame();
    const I420Frame picture =
        I420Frame::copyOf({image->planes[VPX_PLANE_Y], image->planes[VPX_PLANE_U], image->planes[VPX_PLANE_V]},
                          image->stride[VPX_PLANE_Y], image->stride[VPX_PLANE_U], static_cast<int>(image->d_w),
                          static_cast<int>(image->d_h));
    return picture ? std::optional(picture) : std::nullopt;
}

} // namespace qivmme::vp8
