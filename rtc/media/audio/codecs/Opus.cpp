#include "rtc/media/audio/codecs/Opus.h"

#include <algorithm>
#include <opus.h>
#include <utility>

namespace qivmme::audio {
namespace {

constexpr size_t MaxPayloadLength = 1200;
/// A packet no longer than this says only that the sender is in a pause.
constexpr size_t PauseLength = 2;
/// At speech rates the higher settings cost twice the time for a difference that is hard to hear.
constexpr int Complexity = 5;

class OpusPacketEncoder final : public Encoder {
public:
    OpusPacketEncoder() { opus_encoder_ctl(_state.get(), OPUS_SET_COMPLEXITY(Complexity)); }

    rtc::Bytes encode(SampleSpan sound, const EncoderSettings& settings) override {
        if (settings != _settings)
            apply(settings);
        rtc::Bytes payload(MaxPayloadLength);
        const int length =
            opus_encode(_state.get(), sound.data(), int(sound.size()), payload.data(), int(payload.size()));
        payload.resize(static_cast<size_t>(std::max(length, 0)));
        // The first packet of a pause goes out, so that the peer doesn't take the pause for loss.
        const bool wasInPause = std::exchange(_inPause, settings.discontinuous && payload.size() <= PauseLength);
        if (wasInPause && _inPause)
            payload.clear();
        return payload;
    }

    bool detectsPauses() const override { return true; }

private:
    void apply(const EncoderSettings& settings) {
        OpusEncoder* state = _state.get();
        opus_encoder_ctl(state, OPUS_SET_BITRATE(std::clamp(settings.bitRate, 6000, 80000)));
        opus_encoder_ctl(state, OPUS_SET_DTX(settings.discontinuous));
        opus_encoder_ctl(state, OPUS_SET_INBAND_FEC(settings.protectForLossPercent > 0));
        opus_encoder_ctl(state, OPUS_SET_PACKET_LOSS_PERC(settings.protectForLossPercent));
        opus_encoder_ctl(state, OPUS_SET_SIGNAL(settings.opusHybrid ? OPUS_AUTO : OPUS_SIGNAL_VOICE));
        _settings = settings;
    }

    std::unique_ptr<OpusEncoder, void (*)(OpusEncoder*)> _state{
        opus_encoder_create(SampleRate, 1, OPUS_APPLICATION_VOIP, nullptr), opus_encoder_destroy};
    std::optional<EncoderSettings> _settings;
    bool _inPause = false;
};

class OpusPacketDecoder final : public Decoder {
public:
    int duration(rtc::ByteSpan payload) const override {
        if (firstFrame(payload))
            return std::max(opus_packet_get_nb_samples(payload.data(), int(payload.size()), SampleRate), 0);
        return 0;
    }

    void decode(rtc::ByteSpan payload, Samples& to) override {
        _inPause = payload.size() <= PauseLength;
        run(payload, grow(to, duration(payload)), false);
    }

    void conceal(Samples& to) override { run({}, grow(to, FrameSamples), false); }

    // A speech frame begins with a voice flag for each 20 ms of it, and then the flag that says it holds a copy.
    int recoverable(rtc::ByteSpan payload) const override {
        const std::optional<rtc::ByteSpan> frame = firstFrame(payload);
        if (!frame || frame->empty())
            return 0;
        const bool musicMode = (payload[0] & 0x80) != 0;
        const int samples = opus_packet_get_samples_per_frame(payload.data(), SampleRate);
        const int voiceFlags = std::max(samples / (20 * SamplesPerMs), 1);
        return !musicMode && (frame->front() & 0x80 >> voiceFlags) != 0 ? samples : 0;
    }

    void recover(rtc::ByteSpan payload, Samples& to) override { run(payload, grow(to, recoverable(payload)), true); }
    bool inPause() const override { return _inPause; }

private:
    /// None for a malformed payload.
    static std::optional<rtc::ByteSpan> firstFrame(rtc::ByteSpan payload) {
        constexpr size_t MaxFrames = 48;
        std::array<const unsigned char*, MaxFrames> frames;
        std::array<opus_int16, MaxFrames> lengths;
        if (payload.empty() ||
            opus_packet_parse(payload.data(), int(payload.size()), nullptr, frames.data(), lengths.data(), nullptr) < 1)
            return {};
        return rtc::ByteSpan(frames[0], static_cast<size_t>(lengths[0]));
    }

    void run(rtc::ByteSpan payload, std::span<int16_t> sound, bool copy) {
        if (opus_decode(_state.get(), payload.data(), int(payload.size()), sound.data(), int(sound.size()), copy) < 0)
            std::ranges::fill(sound, 0);
    }

    std::unique_ptr<OpusDecoder, void (*)(OpusDecoder*)> _state{opus_decoder_create(SampleRate, 1, nullptr),
                                                                opus_decoder_destroy};
    bool _inPause = false;
};

} // namespace

std::unique_ptr<Encoder> makeOpusEncoder() {
    return std::make_unique<OpusPacketEncoder>();
}

std::unique_ptr<Decoder> makeOpusDecoder() {
    return std::make_unique<OpusPacketDecoder>();
}

} // namespace qivmme::audio
