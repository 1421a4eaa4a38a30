#include "rtc/media/audio/engine/Engine.h"
#include "rtc/media/audio/front/Fronts.h"

namespace qivmme::audio {
namespace {

using enum VoiceError;

class CodecFront final : public VoECodec {
public:
    explicit CodecFront(Engine& engine) : _engine(engine) {}

    int NumOfCodecs() override { return static_cast<int>(listedCodecs().size()); }

    int GetCodec(int index, AudioCodec& codec) override {
        if (index < 0 || index >= NumOfCodecs())
            return _engine.answer(InvalidArgument);
        codec = listedCodecs()[static_cast<size_t>(index)];
        return 0;
    }

    int SetSendCodec(int id, const AudioCodec& codec) override {
        return _engine.withChannel(
            id, [&](VoiceChannel& channel) { return unless(channel.setSendCodec(codec), InvalidCodec); });
    }
    int GetSendCodec(int id, AudioCodec& codec) override {
        return _engine.withChannel(id, [&](VoiceChannel& channel) { return give(channel.sendCodec(), codec); });
    }
    int GetRecCodec(int id, AudioCodec& codec) override {
        return _engine.withChannel(id,
                                   [&](VoiceChannel& channel) { return give(channel.receiveStream().codec(), codec); });
    }
    int SetRecPayloadType(int id, const AudioCodec& codec) override {
        return _engine.withChannel(id, [&](VoiceChannel& channel) {
            return unless(channel.receiveStream().payloadTypes().add(codec), InvalidCodec);
        });
    }

    int SetVADStatus(int id, bool on) override { return set(id, &SendStream::Settings::leavesPausesOut, on); }

    int SetSendCNPayloadType(int id, int payloadType, int frequency) override {
        if (!rtp::isPayloadType(payloadType) || (frequency != 16000 && frequency != 32000))
            return _engine.answer(InvalidArgument);
        return set(id,
                   frequency == 16000 ? &SendStream::Settings::noiseType16kHz : &SendStream::Settings::noiseType32kHz,
                   std::optional<uint8_t>(payloadType));
    }

    int SetOpusMode(int id, bool hybrid) override { return set(id, &SendStream::Settings::opusHybrid, hybrid); }
    int SetAMREncFormat(int id, AmrFormat format) override { return set(id, &SendStream::Settings::amrFormat, format); }
    int SetAMRWbEncFormat(int id, AmrFormat format) override {
        return set(id, &SendStream::Settings::amrWbFormat, format);
    }
    int SetAMRDecFormat(int id, AmrFormat format) override { return setReceivedFormat(id, "AMR", format); }
    int SetAMRWbDecFormat(int id, AmrFormat format) override { return setReceivedFormat(id, "AMR-WB", format); }

    int SetAudioArs(int id, bool on, bool adaptCodecRate) override {
        return _engine.withChannel(id,
                                   [&](VoiceChannel& channel) { channel.adaptiveRate().setOn(on, adaptCodecRate); });
    }

    int SetAudioArsParams(int id, int lowBitRate, int highBitRate) override {
        if (lowBitRate < 0 || highBitRate < std::max(lowBitRate, 1000) || highBitRate > 1'000'000)
            return _engine.answer(InvalidArgument);
        return _engine.withChannel(
            id, [&](VoiceChannel& channel) { channel.adaptiveRate().setRange(lowBitRate, highBitRate); });
    }

    int GetCodecRateAndFrameLength(int id, int& bitRate, int& packetMs) override {
        return _engine.withChannel(id, [&](VoiceChannel& channel) {
            bitRate = channel.sendStream().bitRate();
            packetMs = channel.sendStream().packetMs();
        });
    }

private:
    template <class T>
    int set(int id, T SendStream::Settings::*setting, T value) {
        return _engine.withChannel(id,
                                   [&](VoiceChannel& channel) { channel.sendStream().settings().*setting = value; });
    }

    int setReceivedFormat(int id, const std::string& codec, AmrFormat format) {
        return _engine.withChannel(
            id, [&](VoiceChannel& channel) { channel.receiveStream().payloadTypes().setAmrFormat(codec, format); });
    }

    Engine& _engine;
};

} // namespace

std::unique_ptr<VoECodec> makeCodec(Engine& engine) {
    return std::make_unique<CodecFront>(engine);
}

} // namespace qivmme::audio
