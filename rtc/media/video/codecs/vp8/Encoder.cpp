#include "rtc/media/video/codecs/vp8/Encoder.h"

#include <algorithm>
#include <utility>
#include <vpx/vp8cx.h>

namespace qivmme::vp8 {
namespace {

/// From -1 to -16 it encodes ever faster; beyond this little is gained.
constexpr int Speed = -6;
/// A key frame may take as much as so many percent of a usual frame.
constexpr unsigned MaxKeyFramePercent = 900;

void describe(vpx_codec_enc_cfg_t& settings, const VideoEncoder::Format& format, const VideoEncoder::Rates& rates) {
    settings.g_w = static_cast<unsigned>(format.width);
    settings.g_h = static_cast<unsigned>(format.height);
    settings.g_timebase = {1, 1000};
    settings.g_threads = 1;
    settings.g_lag_in_frames = 0;
    settings.g_pass = VPX_RC_ONE_PASS;
    settings.kf_mode = VPX_KF_DISABLED;
    settings.rc_end_usage = VPX_CBR;
    settings.rc_dropframe_thresh = 0;
    settings.rc_resize_allowed = 0;
    settings.rc_min_quantizer = 2;
    settings.rc_max_quantizer = 60;
    settings.rc_undershoot_pct = 100;
    settings.rc_overshoot_pct = 15;
    settings.rc_buf_initial_sz = 500;
    settings.rc_buf_optimal_sz = 600;
    settings.rc_buf_sz = 1000;
    settings.rc_target_bitrate = std::max(rates.bitrateBps / 1000, 1u);
}

unsigned long intervalMs(const VideoEncoder::Rates& rates) {
    return static_cast<unsigned long>(1000 / std::max(rates.frameRate, 1.f));
}

} // namespace

std::unique_ptr<Encoder> Encoder::create(const Format& format, const Rates& rates) {
    std::unique_ptr<Encoder> encoder(new Encoder(format));
    vpx_codec_iface_t* const interface = vpx_codec_vp8_cx();
    if (vpx_codec_enc_config_default(interface, &encoder->_settings, 0) != VPX_CODEC_OK)
        return nullptr;
    describe(encoder->_settings, format, rates);
    encoder->_intervalMs = intervalMs(rates);
    vpx_codec_ctx_t& codec = encoder->_context.codec;
    if (vpx_codec_enc_init(&codec, interface, &encoder->_settings, 0) != VPX_CODEC_OK)
        return nullptr;
    vpx_codec_control(&codec, VP8E_SET_CPUUSED, Speed);
    vpx_codec_control(&codec, VP8E_SET_STATIC_THRESHOLD, 1);
    vpx_codec_control(&codec, VP8E_SET_MAX_INTRA_BITRATE_PCT, MaxKeyFramePercent);
    return encoder;
}

void Encoder::setRates(const Rates& rates) {
    _intervalMs = intervalMs(rates);
    const unsigned kbps = std::max(rates.bitrateBps / 1000, 1u);
    if (std::exchange(_settings.rc_target_bitrate, kbps) != kbps)
        vpx_codec_enc_config_set(&_context.codec, &_settings);
}

std::optional<VideoEncoder::Frame> Encoder::encode(const I420Frame& picture, bool keyFrame) {
    vpx_image_t image{};
    // It only describes the pixels, which the codec only reads.
    vpx_img_wrap(&image, VPX_IMG_FMT_I420, static_cast<unsigned>(picture.width()),
                 static_cast<unsigned>(picture.height()), 1, const_cast<uint8_t*>(picture.y()));
    image.planes[VPX_PLANE_U] = const_cast<uint8_t*>(picture.u());
    image.planes[VPX_PLANE_V] = const_cast<uint8_t*>(picture.v());
    image.stride[VPX_PLANE_Y] = picture.strideY();
    image.stride[VPX_PLANE_U] = image.stride[VPX_PLANE_V] = picture.strideUV();

    _lastMs = std::max(picture.captureTimeMs, _lastMs + 1);
    if (vpx_codec_encode(&_context.codec, &image, _lastMs, _intervalMs, keyFrame ? VPX_EFLAG_FORCE_KF : 0,
                         VPX_DL_REALTIME) != VPX_CODEC_OK)
        return {};
    Frame frame;
    vpx_codec_iter_t next = nullptr;
    while (const vpx_codec_cx_pkt_t* const packet = vpx_codec_get_cx_data(&_context.codec, &next)) {
        if (packet->kind != VPX_CODEC_CX_FRAME_PKT)
            continue;
        const auto* const data = static_cast<const uint8_t*>(packet->data.frame.buf);
        frame.units.emplace_back(data, data + packet->data.frame.sz);
        frame.keyFrame = (packet->data.frame.flags & VPX_FRAME_IS_KEY) != 0;
    }
    vpx_codec_control(&_context.codec, VP8E_GET_LAST_QUANTIZER_64, &frame.qp);
    return frame.units.empty() ? std::nullopt : std::optional(std::move(frame));
}

} // namespace qivmme::vp8
