#include "rtc/media/rtp/PacketPort.h"

#include "rtc/src/toolbox/Stopwatch.h"

namespace qivmme::rtp {
namespace {

constexpr size_t EncryptionRoom = 144;
using CipherBuffer = std::array<uint8_t, MaxPacketLength + 2 * EncryptionRoom>;

} // namespace

void PacketPort::close() {
    replaceSockets(nullptr);
    setTransport(nullptr);
    setEncryption(nullptr);
}

void PacketPort::replaceSockets(std::unique_ptr<UdpSockets> sockets) {
    // The old ones end outside the lock, which their thread may be waiting for.
    std::unique_lock lock(_mutex);
    _sockets.swap(sockets);
    lock.unlock();
    sockets.reset();
}

bool PacketPort::bind(const std::string& ip, uint16_t rtpPort, uint16_t rtcpPort) {
    if (hasTransport())
        return false;
    replaceSockets(nullptr);
    auto sockets = UdpSockets::open(ip, rtpPort, rtcpPort, _onDatagram);
    const bool bound = sockets != nullptr;
    replaceSockets(std::move(sockets));
    return bound;
}

bool PacketPort::setDestination(const std::string& ip, uint16_t rtpPort, uint16_t rtcpPort) {
    if (!UdpSockets::isAddress(ip))
        return false;
    std::unique_lock lock(_mutex);
    _destinations = {PacketSource{ip, rtpPort}, PacketSource{ip, rtcpPort}};
    const bool bound = _sockets != nullptr;
    lock.unlock();
    return bound || hasTransport() || bind({}, 0, 0);
}

void PacketPort::setRtcpMux(bool on) {
    const std::lock_guard lock(_mutex);
    _rtcpMux = on;
}

bool PacketPort::setLimits(const LinkLimits& limits) {
    const std::lock_guard lock(_mutex);
    if (!_sockets || hasTransport())
        return false;
    _sockets->setLimits(limits);
    return true;
}

bool PacketPort::setDscp(int dscp) {
    const std::lock_guard lock(_mutex);
    return _sockets && _sockets->setDscp(dscp);
}

bool PacketPort::sendDatagram(UdpSockets::Which socket, rtc::ByteSpan datagram, const PacketSource& to) {
    const std::lock_guard lock(_mutex);
    return _sockets && UdpSockets::isAddress(to.ip) && _sockets->send(socket, datagram, to);
}

bool PacketPort::startDump(RtpDirection direction, const std::string& path) {
    const std::lock_guard lock(_mutex);
    auto& writer = _dumps[static_cast<size_t>(direction)];
    writer.reset();
    writer = RtpDumpWriter::open(path, rtc::monotonicMs());
    return writer.has_value();
}

void PacketPort::stopDump(RtpDirection direction) {
    const std::lock_guard lock(_mutex);
    _dumps[static_cast<size_t>(direction)].reset();
}

void PacketPort::dump(RtpDirection direction, rtc::ByteSpan packet) {
    const std::lock_guard lock(_mutex);
    if (auto& writer = _dumps[static_cast<size_t>(direction)])
        writer->write(packet, rtc::monotonicMs());
}

bool PacketPort::send(rtc::ByteSpan packet, bool rtcp, uint32_t info) {
    if (packet.size() > MaxPacketLength)
        return false;
    dump(RtpDirection::Sent, packet);
    CipherBuffer buffer;
    size_t length = 0;
    const bool encrypted = _encryption.call([&](Encryption& encryption) {
        const std::lock_guard lock(_encrypting);
        length = rtcp ? encryption.encryptRtcp(_channel, packet, buffer) : encryption.encrypt(_channel, packet, buffer);
    });
    if (encrypted) {
        if (length == 0 || length > buffer.size())
            return false;
        packet = std::span(buffer).first(length);
    }

    bool sent = false;
    const bool external = _transport.call([&](Transport& transport) {
        sent = rtcp ? transport.sendRtcp(_channel, packet) : transport.sendRtp(_channel, packet, info);
    });
    return external ? sent : sendBySocket(packet, rtcp);
}

bool PacketPort::sendBySocket(rtc::ByteSpan packet, bool rtcp) {
    const std::lock_guard lock(_mutex);
    const auto socket = rtcp && !_rtcpMux ? UdpSockets::Rtcp : UdpSockets::Rtp;
    return _sockets && _destinations[socket].port != 0 && _sockets->send(socket, packet, _destinations[socket]);
}

std::optional<rtc::Bytes> PacketPort::admit(rtc::ByteSpan packet, const PacketSource& source) {
    if (packet.size() > MaxPacketLength + EncryptionRoom)
        return {};
    CipherBuffer buffer;
    size_t length = 0;
    const bool encrypted = _encryption.call([&](Encryption& encryption) {
        const std::lock_guard lock(_decrypting);
        length = isRtcp(packet) ? encryption.decryptRtcp(_channel, packet, buffer, source)
                                : encryption.decrypt(_channel, packet, buffer, source);
    });
    if (encrypted) {
        if (length == 0 || length > buffer.size())
            return {};
        packet = std::span(buffer).first(length);
    }
    dump(RtpDirection::Received, packet);
    return rtc::Bytes(packet.begin(), packet.end());
}

} // namespace qivmme::rtp
