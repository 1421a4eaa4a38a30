#pragma once

#include "rtc/media/rtp/PacketPort.h"
#include "rtc/media/rtp/Session.h"
#include "rtc/media/video/Guarded.h"
#include "rtc/media/video/receive/FrameReceiver.h"
#include "rtc/media/video/send/FrameSender.h"

namespace qivmme {

/// All that lies between a video channel's frames and its packets.
struct VideoRtp {
    static constexpr int64_t ReportIntervalMs = 500;

    rtp::Session session{VideoClockRate, ReportIntervalMs};
    FrameSender sender{session.sender()};
    FrameReceiver receiver{session.receiver()};
};

/// A video channel's way to its peer, shared by its threads. Packets are made under its lock, and sent outside it.
class VideoLink {
public:
    VideoLink(int channel, rtp::UdpSockets::Listener onDatagram) : _port(channel, std::move(onDatagram)) {}

    Guarded<VideoRtp>::Access rtp() { return _rtp.lock(); }
    rtp::PacketPort& port() { return _port; }
    void setEncryption(Encryption* encryption);

    /// Switching off waits for the packets that are just leaving.
    void setSending(bool on) { _mediaPort.set(on ? &_port : nullptr); }
    bool isSending() const { return _mediaPort.isSet(); }

    void sendFrame(const EncodedFrame& frame);
    void sendPackets(std::span<const rtp::OutgoingPacket> packets);
    void sendDueRtcp();

private:
    Guarded<VideoRtp> _rtp;
    rtp::PacketPort _port;
    CallbackSlot<rtp::PacketPort> _mediaPort;
};

} // namespace qivmme
