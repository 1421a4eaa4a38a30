#include "rtc/media/audio/codecs/G729.h"

#include "rtc/media/sound/Resampler.h"

extern "C" {
#include <bcg729/decoder.h>
#include <bcg729/encoder.h>
}

namespace qivmme::audio {
namespace {

constexpr int G729SampleRate = 8000;
constexpr size_t FrameLength = 10;
constexpr size_t NoiseFrameLength = 2;

class G729Encoder final : public Encoder {
public:
    rtc::Bytes encode(SampleSpan sound, const EncoderSettings&) override {
        rtc::Bytes payload;
        for (; sound.size() >= FrameSamples; sound = sound.subspan(FrameSamples)) {
            const Samples block = _resampler.convert(sound.first(FrameSamples));
            std::array<uint8_t, FrameLength> frame{};
            uint8_t length = 0;
            bcg729Encoder(_state.get(), block.data(), frame.data(), &length);
            payload.insert(payload.end(), frame.begin(), frame.end());
        }
        return payload;
    }

    /// Pauses are sent like speech.
    bool detectsPauses() const override { return true; }

private:
    Resampler _resampler{SampleRate, G729SampleRate};
    std::unique_ptr<bcg729EncoderChannelContextStruct, void (*)(bcg729EncoderChannelContextStruct*)> _state{
        initBcg729EncoderChannel(false), closeBcg729EncoderChannel};
};

class G729Decoder final : public Decoder {
public:
    int duration(rtc::ByteSpan payload) const override {
        const size_t rest = payload.size() % FrameLength;
        const size_t samples = (payload.size() / FrameLength + (rest != 0)) * FrameSamples;
        return (rest == 0 || rest == NoiseFrameLength) && samples <= MaxPacketSamples ? static_cast<int>(samples) : 0;
    }

    void decode(rtc::ByteSpan payload, Samples& to) override {
        for (; !payload.empty(); payload = payload.subspan(std::min(payload.size(), FrameLength)))
            decodeFrame(payload.first(std::min(payload.size(), FrameLength)), to);
    }

    /// In a pause it goes on with the noise.
    void conceal(Samples& to) override { decodeFrame({}, to); }
    bool inPause() const override { return _inPause; }

private:
    void decodeFrame(rtc::ByteSpan frame, Samples& to) {
        if (!frame.empty())
            _inPause = frame.size() == NoiseFrameLength;
        Samples block(G729SampleRate / 100);
        bcg729Decoder(_state.get(), frame.data(), static_cast<uint8_t>(frame.size()), frame.empty(),
                      frame.size() == NoiseFrameLength, false, block.data());
        append(to, _resampler.convert(block));
    }

    Resampler _resampler{G729SampleRate, SampleRate};
    std::unique_ptr<bcg729DecoderChannelContextStruct, void (*)(bcg729DecoderChannelContextStruct*)> _state{
        initBcg729DecoderChannel(), closeBcg729DecoderChannel};
    bool _inPause = false;
};

} // namespace

std::unique_ptr<Encoder> makeG729Encoder() {
    return std::make_unique<G729Encoder>();
}

std::unique_ptr<Decoder> makeG729Decoder() {
    return std::make_unique<G729Decoder>();
}

} // namespace qivmme::audio
