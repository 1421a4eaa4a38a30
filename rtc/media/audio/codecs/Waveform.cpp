#include "rtc/media/audio/codecs/Waveform.h"

#include "rtc/media/audio/codecs/PitchRepeater.h"
#include "rtc/media/sound/Resampler.h"

#include <spandsp.h>

namespace qivmme::audio {
namespace {

constexpr int G722BitRate = 64000;
constexpr int G722SampleRate = 16000;

class SampleEncoder final : public Encoder {
public:
    SampleEncoder(SampleCoding coding, int sampleRate) : _coding(coding), _resampler(SampleRate, sampleRate) {}

    rtc::Bytes encode(SampleSpan sound, const EncoderSettings&) override {
        return encodeSamples(_coding, _resampler.convert(sound));
    }

private:
    SampleCoding _coding;
    Resampler _resampler;
};

class G722Encoder final : public Encoder {
public:
    rtc::Bytes encode(SampleSpan sound, const EncoderSettings&) override {
        rtc::Bytes payload(sound.size() / 2);
        g722_encode(_state.get(), payload.data(), sound.data(), int(sound.size()));
        return payload;
    }

private:
    std::unique_ptr<g722_encode_state_t, int (*)(g722_encode_state_t*)> _state{
        g722_encode_init(nullptr, G722BitRate, 0), g722_encode_free};
};

class WaveformDecoder : public Decoder {
public:
    WaveformDecoder(int sampleRate, int bitRate) : _bitRate(bitRate), _resampler(sampleRate, SampleRate) {}

    int duration(rtc::ByteSpan payload) const override {
        const int64_t samples = std::ssize(payload) * 8 * SampleRate / _bitRate;
        return samples <= MaxPacketSamples ? int(samples) : 0;
    }

    void decode(rtc::ByteSpan payload, Samples& to) override {
        Samples sound = _resampler.convert(expand(payload));
        _concealer.pass(sound);
        append(to, sound);
    }

    void conceal(Samples& to) override { _concealer.conceal(grow(to, FrameSamples)); }

private:
    /// At the codec's own rate.
    virtual Samples expand(rtc::ByteSpan payload) = 0;

    int _bitRate;
    Resampler _resampler;
    PitchRepeater _concealer;
};

class SampleDecoder final : public WaveformDecoder {
public:
    SampleDecoder(SampleCoding coding, int sampleRate)
        : WaveformDecoder(sampleRate, sampleRate * 8 * bytesPerSample(coding)), _coding(coding) {}

private:
    Samples expand(rtc::ByteSpan payload) override { return decodeSamples(_coding, payload); }

    SampleCoding _coding;
};

class G722Decoder final : public WaveformDecoder {
public:
    G722Decoder() : WaveformDecoder(G722SampleRate, G722BitRate) {}

private:
    Samples expand(rtc::ByteSpan payload) override {
        Samples sound(payload.size() * 2);
        g722_decode(_state.get(), sound.data(), payload.data(), int(payload.size()));
        return sound;
    }

    std::unique_ptr<g722_decode_state_t, int (*)(g722_decode_state_t*)> _state{
        g722_decode_init(nullptr, G722BitRate, 0), g722_decode_free};
};

} // namespace

std::unique_ptr<Encoder> makeSampleEncoder(SampleCoding coding, int sampleRate) {
    return std::make_unique<SampleEncoder>(coding, sampleRate);
}

std::unique_ptr<Decoder> makeSampleDecoder(SampleCoding coding, int sampleRate) {
    return std::make_unique<SampleDecoder>(coding, sampleRate);
}

std::unique_ptr<Encoder> makeG722Encoder() {
    return std::make_unique<G722Encoder>();
}

std::unique_ptr<Decoder> makeG722Decoder() {
    return std::make_unique<G722Decoder>();
}

} // namespace qivmme::audio
