#include "rtc/media/video/front/Fronts.h"

namespace qivmme {
namespace {

/// Leaves room for video behind the longest headers.
constexpr int MinMtu = 300;

class NetworkFront final : public ViENetwork {
public:
    explicit NetworkFront(EngineState& state) : _state(state) {}

    int RegisterObserver(int id, ViENetworkObserver& observer) override {
        return _state.setObserver(id, &ChannelObservers::network, &observer);
    }

    int SetPacketTimeoutNotification(int id, bool on, int longSeconds, int shortSeconds) override {
        return _state.onChannel(
            id, [&](Channel& channel) { channel.receiver().setTimeouts(on ? longSeconds : 0, on ? shortSeconds : 0); });
    }

    int SetMTU(int id, int bytes) override {
        if (bytes < MinMtu || bytes > int{rtp::MaxPacketLength})
            return _state.result(ViEInvalidArgument);
        return _state.onChannel(id, [&](Channel& channel) { channel.link().rtp()->sender.setMtu(size_t(bytes)); });
    }

    int RegisterSendTransport(int id, Transport& transport) override {
        return _state.onChannel(id, [&](Channel& channel) { channel.link().port().setTransport(&transport); });
    }

    int DeregisterSendTransport(int id) override {
        return _state.onChannel(id, [](Channel& channel) { channel.link().port().setTransport(nullptr); });
    }

    int ReceivedRTPPacket(int id, rtc::ByteSpan packet) override {
        const auto channel = _state.channel(id);
        return _state.result(channel ? unless(channel->receiver().enqueue(packet, {}), ViENetworkError)
                                     : ViEInvalidChannel);
    }

    int SetLocalReceiver(int id, uint16_t rtpPort, uint16_t rtcpPort, const std::string& ip) override {
        return onPort(id, [&](rtp::PacketPort& port) { return port.bind(ip, rtpPort, rtcpPort); });
    }

    int SetSendDestination(int id, const std::string& ip, uint16_t rtpPort, uint16_t rtcpPort) override {
        return onPort(id, [&](rtp::PacketPort& port) { return port.setDestination(ip, rtpPort, rtcpPort); });
    }

    int SetLimit(int id, const LinkLimits& limits) override {
        return onPort(id, [&](rtp::PacketPort& port) { return port.setLimits(limits); });
    }

    int SendUDPPacket(int id, rtc::ByteSpan data, size_t& sent, bool useRtcpSocket, uint16_t toPort,
                      const std::string& ip) override {
        const auto socket = useRtcpSocket ? rtp::UdpSockets::Rtcp : rtp::UdpSockets::Rtp;
        const int result = onPort(id, [&](rtp::PacketPort& port) {
            return port.sendDatagram(socket, data, {ip, toPort});
        });
        sent = result == 0 ? data.size() : 0;
        return result;
    }

private:
    /// `body` tells whether it has succeeded.
    template <class Body>
    int onPort(int id, Body&& body) {
        return _state.onChannel(id,
                                [&](Channel& channel) { return unless(body(channel.link().port()), ViENetworkError); });
    }

    EngineState& _state;
};

} // namespace

std::unique_ptr<ViENetwork> makeNetworkFront(EngineState& state) {
    return std::make_unique<NetworkFront>(state);
}

} // namespace qivmme
