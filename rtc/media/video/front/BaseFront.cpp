#include "rtc/media/video/front/Fronts.h"

namespace qivmme {
namespace {

using Reception = ViEReceiver::Reception;

class BaseFront final : public ViEBase {
public:
    explicit BaseFront(EngineState& state) : _state(state) {}

    int Init() override { return 0; }

    int SetVoiceEngine(VoiceEngine* voiceEngine) override {
        return _state.call([&] { _state.voiceEngine.set(voiceEngine); });
    }

    int CreateChannel(int& channel) override {
        return _state.call([&] {
            channel = _state.newId();
            auto created = std::make_shared<Channel>(channel, _state.voiceEngine);
            _state.channels.lock()->emplace(channel, std::move(created));
        });
    }

    int DeleteChannel(int id) override {
        return _state.onChannel(id, [&](Channel& channel) {
            if (_state.onEnding)
                _state.onEnding(id);
            _state.channels.lock()->erase(id);
            for (const auto others = *_state.channels.lock(); const auto& [otherId, other] : others)
                other->disconnectRelay(id);
            channel.close();
        });
    }

    int ConnectAudioChannel(int id, int voiceChannel) override {
        return _state.onChannel(id, [&](Channel& channel) {
            if (!_state.voiceEngine.isSet())
                return ViENoVoiceEngine;
            if (voiceChannel < 0)
                return ViEInvalidArgument;
            channel.receiver().setVoiceChannel(voiceChannel);
            return ViENoError;
        });
    }

    int DisconnectAudioChannel(int id) override {
        return _state.onChannel(id, [](Channel& channel) { channel.receiver().setVoiceChannel(std::nullopt); });
    }

    int ConnectOtherChannel(int from, int to, int kind) override {
        return _state.onChannel(to, [&](Channel& channel) {
            const auto source = _state.channel(from);
            if (source)
                channel.connectRelay(*source, kind);
            return unless(source != nullptr, ViEInvalidChannel);
        });
    }

    int DisconnectOtherChannel(int from, int to) override {
        return _state.onChannel(to, [&](Channel& channel) { channel.disconnectRelay(from); });
    }

    int StartSend(int id) override {
        return _state.onChannel(id,
                                [](Channel& channel) { return unless(channel.encoder().start(), ViEAlreadySending); });
    }

    int StopSend(int id) override {
        return _state.onChannel(id, [](Channel& channel) { channel.encoder().stop(); });
    }

    int StartReceive(int id) override {
        return _state.onChannel(id, [](Channel& channel) {
            return unless(channel.receiver().setReception(Reception::All) != Reception::All, ViEAlreadyReceiving);
        });
    }

    int StopReceive(int id, bool keepRtcp) override {
        return _state.onChannel(id, [&](Channel& channel) {
            channel.receiver().setReception(keepRtcp ? Reception::RtcpOnly : Reception::Nothing);
        });
    }

    int LastError() override { return _state.takeLastError(); }

private:
    EngineState& _state;
};

} // namespace

std::unique_ptr<ViEBase> makeBaseFront(EngineState& state) {
    return std::make_unique<BaseFront>(state);
}

} // namespace qivmme
