#include "rtc/media/audio/engine/Engine.h"
#include "rtc/media/audio/front/Fronts.h"
#include "rtc/src/toolbox/Stopwatch.h"

namespace qivmme::audio {
namespace {

using enum VoiceError;

class BaseFront final : public VoEBase {
public:
    explicit BaseFront(Engine& engine) : _engine(engine) {}

    int Init() override { return _engine.start(); }
    int Terminate() override {
        _engine.terminate();
        return 0;
    }
    int RegisterVoiceEngineObserver(VoiceEngineObserver& observer) override {
        _engine.observer().set(&observer);
        return 0;
    }

    int CreateChannel() override { return _engine.createChannel(); }
    int DeleteChannel(int id) override { return _engine.deleteChannel(id); }

    int StartReceive(int id) override { return setReceiving(id, true); }
    int StopListen(int id) override { return setReceiving(id, false); }
    int StartPlayout(int id) override { return setPlaying(id, true); }
    int StopPlayout(int id) override { return setPlaying(id, false); }
    int StartSend(int id) override { return setSending(id, true); }
    int StopSend(int id) override { return setSending(id, false); }

    int SetPlayoutMixedChannelStatus(int id, bool on) override {
        return _engine.withChannel(id, [&](VoiceChannel& channel) { channel.relaying().wholePlayout = on; });
    }

    int SetLocalReceiver(int id, uint16_t rtpPort, uint16_t rtcpPort, const std::string& ip) override {
        return _engine.withLink(
            id, [&](ChannelLink& link) { return unless(link.port().bind(ip, rtpPort, rtcpPort), SocketError); });
    }

    int SetSendDestination(int id, uint16_t rtpPort, const std::string& ip, std::optional<uint16_t> rtcpPort) override {
        return _engine.withLink(id, [&](ChannelLink& link) {
            return unless(link.port().setDestination(ip, rtpPort, rtcpPort.value_or(rtpPort + 1)), SocketError);
        });
    }

    int SetJitterBuffer(int id, int delayMs, int packets) override {
        constexpr int MaxPackets = 1000;
        if (delayMs < -1 || delayMs > JitterBuffer::MaxDelayMs || packets < -1 || packets == 0 || packets > MaxPackets)
            return _engine.answer(InvalidArgument);
        return _engine.withChannel(id, [&](VoiceChannel& channel) {
            if (delayMs >= 0)
                channel.setLeastDelayMs(delayMs);
            if (packets > 0)
                channel.receiveStream().buffer().setCapacity(packets);
        });
    }

    int GetJitterBuffer(int id, int& delayMs, int& packets) override {
        return _engine.withChannel(id, [&](VoiceChannel& channel) {
            delayMs = channel.leastDelayMs();
            packets = channel.receiveStream().buffer().capacity();
        });
    }

    int LastError() override { return static_cast<int>(_engine.lastError()); }

private:
    int setReceiving(int id, bool on) {
        return _engine.withChannel(id, [&](VoiceChannel& channel) { channel.setReceiving(on, rtc::monotonicMs()); });
    }

    int setPlaying(int id, bool on) {
        return _engine.withChannel(id, [&](VoiceChannel& channel) { channel.receiveStream().setPlaying(on); });
    }

    int setSending(int id, bool on) {
        _engine.withLink(id, [&](ChannelLink& link) { link.setSending(on); });
        return _engine.withChannel(id, [&](VoiceChannel& channel) { channel.setSending(on); });
    }

    Engine& _engine;
};

} // namespace

std::unique_ptr<VoEBase> makeBase(Engine& engine) {
    return std::make_unique<BaseFront>(engine);
}

} // namespace qivmme::audio
