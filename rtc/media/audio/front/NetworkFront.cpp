#include "rtc/media/audio/engine/Engine.h"
#include "rtc/media/audio/front/Fronts.h"
#include "rtc/src/toolbox/Stopwatch.h"

namespace qivmme::audio {
namespace {

using enum VoiceError;

class NetworkFront final : public VoENetwork {
public:
    explicit NetworkFront(Engine& engine) : _engine(engine) {}

    int SetExternalTransport(int id, Transport& transport, VoEFrameTransport* frames) override {
        return setTransports(id, &transport, frames);
    }
    int DeRegisterExternalTransport(int id) override { return setTransports(id, nullptr, nullptr); }
    int ReceivedRTPPacket(int id, rtc::ByteSpan packet) override { return _engine.receive(id, packet); }

    int SetPacketTimeoutNotification(int id, bool on, int rtpSeconds, int rtcpSeconds) override {
        if (on && (rtpSeconds < 0 || rtcpSeconds < 0))
            return _engine.answer(InvalidArgument);
        return _engine.withChannel(id, [&](VoiceChannel& channel) {
            channel.setTimeouts(on ? rtpSeconds : 0, on ? rtcpSeconds : 0, rtc::monotonicMs());
        });
    }

    int SetSendTOS(int id, int dscp) override {
        if (dscp < 0 || dscp > 63)
            return _engine.answer(InvalidArgument);
        return _engine.withLink(id, [&](ChannelLink& link) { return unless(link.setDscp(dscp), SocketError); });
    }

    int GetSendTOS(int id, int& dscp) override {
        return _engine.withLink(id, [&](ChannelLink& link) {
            dscp = link.dscp();
            return unless(!link.port().hasTransport(), SocketError);
        });
    }

    int SetLimit(int id, const LinkLimits& limits) override {
        return _engine.withLink(id,
                                [&](ChannelLink& link) { return unless(link.port().setLimits(limits), SocketError); });
    }

    int SendUDPPacket(int id, rtc::ByteSpan data, size_t& sent, bool useRtcpSocket, uint16_t port,
                      const std::string& ip) override {
        sent = 0;
        return _engine.withLink(id, [&](ChannelLink& link) {
            const auto socket = useRtcpSocket ? rtp::UdpSockets::Rtcp : rtp::UdpSockets::Rtp;
            if (!link.port().sendDatagram(socket, data, {ip, port}))
                return SocketError;
            sent = data.size();
            return None;
        });
    }

private:
    int setTransports(int id, Transport* transport, VoEFrameTransport* frames) {
        return _engine.withLink(id, [&](ChannelLink& link) {
            link.port().setTransport(transport);
            link.setFrameTransport(frames);
        });
    }

    Engine& _engine;
};

} // namespace

std::unique_ptr<VoENetwork> makeNetwork(Engine& engine) {
    return std::make_unique<NetworkFront>(engine);
}

} // namespace qivmme::audio
