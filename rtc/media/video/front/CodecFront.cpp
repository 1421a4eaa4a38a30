#include "rtc/media/video/front/Fronts.h"

#include "rtc/media/video/codecs/Codecs.h"

#include <cmath>

namespace qivmme {
namespace {

class CodecFront final : public ViECodec {
public:
    explicit CodecFront(EngineState& state) : _state(state) {}

    int NumberOfCodecs() override { return static_cast<int>(listedCodecs().size()); }

    int GetCodec(int index, VideoCodec& codec) override {
        if (index < 0 || index >= NumberOfCodecs())
            return _state.result(ViEInvalidArgument);
        const ListedCodec& listed = listedCodecs()[static_cast<size_t>(index)];
        codec = {
            .type = listed.type,
            .name = std::string(listed.name),
            .payloadType = listed.payloadType,
            .width = 352,
            .height = 288,
            .startBitrate = 500,
            .maxBitrate = 2000,
            .minBitrate = 30,
            .maxFrameRate = 30,
        };
        return 0;
    }

    int SetReceiveCodec(int id, const VideoCodec& codec) override {
        return _state.onChannel(id, [&](Channel& channel) {
            if (!findCodec(codec.type) || codec.type == VideoCodecType::I420 || !rtp::isPayloadType(codec.payloadType))
                return ViEInvalidCodec;
            channel.link().rtp()->receiver.setPayloadType(static_cast<uint8_t>(codec.payloadType), codec.type);
            return ViENoError;
        });
    }

    int SetSendCodec(int id, const VideoCodec& codec, bool newChoice) override {
        return _state.onChannel(id, [&](Channel& channel) {
            if (!isValidSendCodec(codec))
                return ViEInvalidCodec;
            channel.encoder().setCodec(codec, newChoice);
            return ViENoError;
        });
    }

    int GetSendCodec(int id, VideoCodec& codec) override {
        return onStage(id, [&](EncodeStage& stage) {
            codec = stage.codec().value_or(VideoCodec{});
            return unless(stage.codec().has_value(), ViEInvalidCodec);
        });
    }

    int SendKeyFrame(int id) override {
        return onStage(id, [](EncodeStage& stage) { stage.requestKeyFrame(); });
    }

    int SetEncoderSendLevel(int id, bool keyFrame, uint32_t levels) override {
        return onStage(id, [&](EncodeStage& stage) {
            stage.setLevels(levels);
            if (keyFrame)
                stage.requestKeyFrame();
        });
    }

    int EnableFrameDropper(int id, bool on) override { return set(id, &SendOptimizer::EnableFrameDropper, on); }
    int PreferSpatialOverTemporal(int id, bool on) override {
        return set(id, &SendOptimizer::PreferSpatialOverTemporal, on);
    }
    int EnableResolutionControl(int id, bool on) override {
        return set(id, &SendOptimizer::EnableResolutionControl, on);
    }
    int EnableCpuControl(int id, bool on) override { return set(id, &SendOptimizer::EnableCpuControl, on); }
    int EnableBrSaveMode(int id, bool on) override { return set(id, &SendOptimizer::EnableBrSaveMode, on); }

    int SetCpuControlTarget(int id, int lowPercent, int highPercent) override {
        return onStage(
            id, [&](EncodeStage& stage) { stage.rate().optimizer().SetCpuControlTarget(highPercent, lowPercent); });
    }

    int RUdpSetParm(int id, bool on, uint32_t kbps) override {
        return onStage(id, [&](EncodeStage& stage) { stage.rate().setFixedRate(on, kbps); });
    }

    int EnableAdaptiveAspect(int id, bool on, float aspect) override {
        if (!std::isfinite(aspect))
            return _state.result(ViEInvalidArgument);
        return onStage(id, [&](EncodeStage& stage) { stage.EnableAdaptiveAspect(on, aspect); });
    }

    int EnhanceBrightness(int id, bool on) override {
        return onStage(id, [&](EncodeStage& stage) { stage.EnhanceBrightness(on); });
    }

    int EnhanceContrast(int id, bool on) override {
        return onStage(id, [&](EncodeStage& stage) { stage.EnhanceContrast(on); });
    }

    int SetApplicationData(int id, uint8_t subtype, rtc::ByteSpan data, uint8_t repeatCount,
                           bool alreadySent) override {
        if (data.size() > rtp::ApplicationItem::MaxLength)
            return _state.result(ViEInvalidArgument);
        return onStage(id, [&](EncodeStage& stage) {
            stage.SetApplicationData({subtype, {data.begin(), data.end()}}, repeatCount, alreadySent);
        });
    }

    int SetKeyFrameRequestCallbackStatus(int id, bool on) override {
        return _state.onChannel(id, [&](Channel& channel) { channel.receiver().settings()->keyFrameCallback = on; });
    }

    int RegisterDecoderObserver(int id, ViEDecoderObserver& observer) override {
        return _state.setObserver(id, &ChannelObservers::decoder, &observer);
    }
    int DeregisterDecoderObserver(int id) override { return _state.setObserver(id, &ChannelObservers::decoder); }
    int RegisterEncoderObserver(int id, ViEEncoderObserver& observer) override {
        return _state.setObserver(id, &ChannelObservers::encoder, &observer);
    }
    int DeregisterEncoderObserver(int id) override { return _state.setObserver(id, &ChannelObservers::encoder); }
    int RegisterSendTransport(int id, ViENalTransport& transport) override {
        return _state.setObserver(id, &ChannelObservers::nalTransport, &transport);
    }
    int RegisterDecodeProcess(int id, ViEDecodeProcess& process) override {
        return _state.setObserver(id, &ChannelObservers::decodeProcess, &process);
    }
    int DeregisterDecodeProcess(int id) override { return _state.setObserver(id, &ChannelObservers::decodeProcess); }

private:
    template <class Body>
    int onStage(int id, Body&& body) {
        return _state.onChannel(id, [&](Channel& channel) { return channel.encoder().withStage(body); });
    }

    int set(int id, void (SendOptimizer::*setter)(bool), bool on) {
        return onStage(id, [&](EncodeStage& stage) { (stage.rate().optimizer().*setter)(on); });
    }

    EngineState& _state;
};

} // namespace

std::unique_ptr<ViECodec> makeCodecFront(EngineState& state) {
    return std::make_unique<CodecFront>(state);
}

} // namespace qivmme
