#include "rtc/media/video/VideoLink.h"

#include "rtc/src/toolbox/Stopwatch.h"

namespace qivmme {
namespace {

/// The longest authentication tag of SRTP.
constexpr size_t EncryptionTrailerLength = 16;

} // namespace

void VideoLink::setEncryption(Encryption* encryption) {
    rtp()->sender.setTrailerLength(encryption ? EncryptionTrailerLength : 0);
    _port.setEncryption(encryption);
}

void VideoLink::sendFrame(const EncodedFrame& frame) {
    const auto packets = rtp()->sender.packetise(frame, rtc::monotonicMs());
    sendPackets(packets);
}

void VideoLink::sendPackets(std::span<const rtp::OutgoingPacket> packets) {
    _mediaPort.call([&](rtp::PacketPort& port) {
        for (const rtp::OutgoingPacket& packet : packets)
            port.sendRtp(packet);
    });
}

void VideoLink::sendDueRtcp() {
    if (const auto datagram = rtp()->session.pollRtcp(rtc::monotonicMs()); datagram)
        _port.sendRtcp(*datagram);
}

} // namespace qivmme
