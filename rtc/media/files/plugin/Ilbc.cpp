#include "rtc/media/files/plugin/Ilbc.h"

#include "rtc/media/files/plugin/Libav.h"

namespace qivmme::film {
namespace {

class IlbcDecoder final : public SpeechDecoder {
public:
    explicit IlbcDecoder(Codec codec) : _codec(std::move(codec)) {}

    std::vector<int16_t> decode(rtc::ByteSpan frame) override {
        const Packet packet = packetWith(frame);
        if (!packet || avcodec_send_packet(_codec.get(), packet.get()) < 0 ||
            avcodec_receive_frame(_codec.get(), _sound.get()) < 0)
            return {};
        const auto* const samples = reinterpret_cast<const int16_t*>(_sound->data[0]);
        return {samples, samples + _sound->nb_samples};
    }

private:
    Codec _codec;
    Frame _sound{av_frame_alloc()};
};

} // namespace

std::unique_ptr<SpeechDecoder> ilbcDecoder(size_t frameLength) {
    const AVCodec* const decoder = avcodec_find_decoder(AV_CODEC_ID_ILBC);
    Codec codec(decoder ? avcodec_alloc_context3(decoder) : nullptr);
    if (!codec)
        return nullptr;
    codec->sample_rate = SpeechDecoder::SampleRate;
    codec->block_align = static_cast<int>(frameLength);
    av_channel_layout_default(&codec->ch_layout, 1);
    return avcodec_open2(codec.get(), decoder, nullptr) >= 0 ? std::make_unique<IlbcDecoder>(std::move(codec))
                                                             : nullptr;
}

} // namespace qivmme::film
