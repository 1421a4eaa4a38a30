#include "rtc/media/files/plugin/H263.h"

#include "rtc/media/files/plugin/Libav.h"
#include "rtc/src/toolbox/ByteReader.h"

#include <algorithm>
#include <cmath>

extern "C" {
#include <libavutil/imgutils.h>
#include <libavutil/opt.h>
}

namespace qivmme::film {
namespace {

/// The pictures' numbers count at this rate.
constexpr AVRational NumberedRate{30000, 1001};

std::vector<H263Block> blocksOf(const AVPacket& packet) {
    size_t size = 0;
    const uint8_t* const data = av_packet_get_side_data(&packet, AV_PKT_DATA_H263_MB_INFO, &size);
    std::vector<H263Block> blocks;
    for (rtc::ByteReader in({data, size}, rtc::ByteOrder::Little); in.remaining() > 0;) {
        H263Block block{in.u32(), in.u8(), in.u8(), in.u16()};
        for (int8_t& motion : block.motion)
            motion = static_cast<int8_t>(in.u8());
        if (!in.ok())
            break;
        blocks.push_back(block);
    }
    return blocks;
}

class PictureEncoder final : public H263Encoder {
public:
    explicit PictureEncoder(Codec codec) : _codec(std::move(codec)), _frame(av_frame_alloc()) {
        _frame->format = _codec->pix_fmt;
        _frame->width = _codec->width;
        _frame->height = _codec->height;
    }

    std::optional<H263Picture> encode(rtc::ByteSpan i420, int quantiser, bool keyFrame) override {
        av_image_fill_arrays(_frame->data, _frame->linesize, i420.data(), _codec->pix_fmt, _codec->width,
                             _codec->height, 1);
        _frame->pts = _count++;
        _frame->quality = quantiser * FF_QP2LAMBDA;
        _frame->pict_type = keyFrame ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_NONE;
        const Packet packet(av_packet_alloc());
        if (avcodec_send_frame(_codec.get(), _frame.get()) < 0 ||
            avcodec_receive_packet(_codec.get(), packet.get()) < 0)
            return {};
        return H263Picture{
            {packet->data, packet->data + packet->size}, blocksOf(*packet), (packet->flags & AV_PKT_FLAG_KEY) != 0};
    }

private:
    Codec _codec;
    /// Points to the caller's pixels, which the library copies.
    Frame _frame;
    int64_t _count = 0;
};

class PictureDecoder final : public H263Decoder {
public:
    explicit PictureDecoder(Codec codec) : _codec(std::move(codec)), _frame(av_frame_alloc()) {}

    std::optional<Picture> decode(rtc::ByteSpan frame) override {
        const Packet packet = packetWith(frame);
        if (!packet || avcodec_send_packet(_codec.get(), packet.get()) < 0 ||
            avcodec_receive_frame(_codec.get(), _frame.get()) < 0 || _frame->decode_error_flags != 0 ||
            _frame->format != AV_PIX_FMT_YUV420P)
            return {};
        Picture picture{_frame->width, _frame->height};
        picture.i420.resize(av_image_get_buffer_size(AV_PIX_FMT_YUV420P, picture.width, picture.height, 1));
        av_image_copy_to_buffer(picture.i420.data(), static_cast<int>(picture.i420.size()), _frame->data,
                                _frame->linesize, AV_PIX_FMT_YUV420P, picture.width, picture.height, 1);
        return picture;
    }

private:
    Codec _codec;
    Frame _frame;
};

} // namespace

std::unique_ptr<H263Encoder> h263Encoder(int width, int height, float frameRate, size_t maxPiece) {
    const AVCodec* const encoder = avcodec_find_encoder(AV_CODEC_ID_H263);
    Codec codec(encoder ? avcodec_alloc_context3(encoder) : nullptr);
    if (!codec)
        return nullptr;
    codec->width = width;
    codec->height = height;
    codec->pix_fmt = AV_PIX_FMT_YUV420P;
    const int step = std::max(static_cast<int>(std::lround(av_q2d(NumberedRate) / std::max(frameRate, 1.f))), 1);
    codec->time_base = av_mul_q({step, 1}, av_inv_q(NumberedRate));
    codec->flags |= AV_CODEC_FLAG_QSCALE;
    codec->gop_size = 600;
    // Each row of blocks begins with a header, as many decoders and packetisers expect. A row that is longer than a
    // piece is cut within.
    av_opt_set_int(codec->priv_data, "ps", 1, 0);
    av_opt_set_int(codec->priv_data, "mb_info", static_cast<int>(std::min<size_t>(maxPiece, INT16_MAX)) / 8, 0);
    return avcodec_open2(codec.get(), encoder, nullptr) < 0 ? nullptr
                                                            : std::make_unique<PictureEncoder>(std::move(codec));
}

std::unique_ptr<H263Decoder> h263Decoder() {
    const AVCodec* const decoder = avcodec_find_decoder(AV_CODEC_ID_H263);
    Codec codec(decoder ? avcodec_alloc_context3(decoder) : nullptr);
    if (!codec)
        return nullptr;
    codec->flags |= AV_CODEC_FLAG_LOW_DELAY;
    codec->max_pixels = 1408 * 1152;
    return avcodec_open2(codec.get(), decoder, nullptr) < 0 ? nullptr
                                                            : std::make_unique<PictureDecoder>(std::move(codec));
}

} // namespace qivmme::film
