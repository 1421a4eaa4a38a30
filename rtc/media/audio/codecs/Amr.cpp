#include "rtc/media/audio/codecs/Amr.h"

#include "rtc/media/sound/Resampler.h"

#include <algorithm>
#include <opencore-amrnb/interf_dec.h>
#include <opencore-amrnb/interf_enc.h>
#include <opencore-amrwb/dec_if.h>
#include <vo-amrwbenc/enc_if.h>

namespace qivmme::audio {
namespace {

using State = std::unique_ptr<void, void (*)(void*)>;

constexpr size_t MaxFrameLength = 64;
constexpr int FramesPerSecond = 50;

int sampleRateOf(AmrBand band) {
    return band == AmrBand::Narrow ? 8000 : 16000;
}

int modeFor(AmrBand band, int bitRate) {
    int mode = amrPauseType(band) - 1;
    while (mode > 0 && *amrFrameBits(band, mode) * FramesPerSecond > bitRate)
        --mode;
    return mode;
}

class AmrEncoder final : public Encoder {
public:
    explicit AmrEncoder(AmrBand band) : _band(band), _resampler(SampleRate, sampleRateOf(band)) {}

    rtc::Bytes encode(SampleSpan sound, const EncoderSettings& settings) override {
        if (!_state || _discontinuous != settings.discontinuous) {
            _discontinuous = settings.discontinuous;
            _state = _band == AmrBand::Narrow ? State(Encoder_Interface_init(_discontinuous), Encoder_Interface_exit)
                                              : State(E_IF_init(), E_IF_exit);
        }
        std::vector<AmrFrame> frames;
        for (; sound.size() >= AmrFrameSamples; sound = sound.subspan(AmrFrameSamples))
            frames.push_back(encodeFrame(sound.first(AmrFrameSamples), modeFor(_band, settings.bitRate)));
        if (std::ranges::all_of(frames, [](const AmrFrame& frame) { return amrFrameType(frame[0]) == AmrNoData; }))
            return {};
        return writeAmrPayload(_band, _band == AmrBand::Narrow ? settings.amrFormat : settings.amrWbFormat, frames);
    }

    bool detectsPauses() const override { return true; }

private:
    AmrFrame encodeFrame(SampleSpan sound, int mode) {
        // Not const: the narrow-band encoder filters its input in place.
        Samples block = _resampler.convert(sound);
        AmrFrame frame(MaxFrameLength);
        const int length = _band == AmrBand::Narrow
                               ? Encoder_Interface_Encode(_state.get(), Mode(mode), block.data(), frame.data(), 0)
                               : E_IF_encode(_state.get(), mode, block.data(), frame.data(), _discontinuous);
        frame.resize(static_cast<size_t>(std::max(length, 1)));
        return frame;
    }

    AmrBand _band;
    Resampler _resampler;
    State _state{nullptr, nullptr};
    bool _discontinuous = false;
};

class AmrDecoder final : public Decoder {
public:
    AmrDecoder(AmrBand band, AmrFormat format)
        : _band(band), _format(format), _resampler(sampleRateOf(band), SampleRate),
          _state(band == AmrBand::Narrow ? State(Decoder_Interface_init(), Decoder_Interface_exit)
                                         : State(D_IF_init(), D_IF_exit)) {}

    int duration(rtc::ByteSpan payload) const override {
        return int(parseAmrPayload(_band, _format, payload).size()) * AmrFrameSamples;
    }

    void decode(rtc::ByteSpan payload, Samples& to) override {
        for (AmrFrame& frame : parseAmrPayload(_band, _format, payload)) {
            _inPause = amrFrameType(frame[0]) >= amrPauseType(_band);
            decodeFrame(std::move(frame), to);
        }
    }

    void conceal(Samples& to) override { decodeFrame({AmrNoData << 3}, to); }
    bool inPause() const override { return _inPause; }

private:
    void decodeFrame(AmrFrame frame, Samples& to) {
        frame.resize(MaxFrameLength);
        Samples block(static_cast<size_t>(sampleRateOf(_band) / FramesPerSecond));
        (_band == AmrBand::Narrow ? Decoder_Interface_Decode : D_IF_decode)(_state.get(), frame.data(), block.data(),
                                                                            0);
        append(to, _resampler.convert(block));
    }

    AmrBand _band;
    AmrFormat _format;
    Resampler _resampler;
    State _state;
    bool _inPause = false;
};

} // namespace

std::unique_ptr<Encoder> makeAmrEncoder(AmrBand band) {
    return std::make_unique<AmrEncoder>(band);
}

std::unique_ptr<Decoder> makeAmrDecoder(AmrBand band, AmrFormat format) {
    return std::make_unique<AmrDecoder>(band, format);
}

} // namespace qivmme::audio
