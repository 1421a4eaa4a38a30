#pragma once

#include "rtc/media/api/VideoTypes.h"
#include "rtc/media/rtp/Receiver.h"
#include "rtc/media/rtp/Ulpfec.h"
#include "rtc/media/video/receive/FrameBuffer.h"

namespace qivmme {

/// Takes RTP packets out of their RED wrapping, rebuilds lost ones from FEC, and puts their video into the frame
/// buffer. It has no lock.
class FrameReceiver {
public:
    explicit FrameReceiver(rtp::Receiver& receiver) : _receiver(receiver) {}

    /// The type that the codec had before loses its meaning.
    void setPayloadType(uint8_t payloadType, VideoCodecType codec);
    VideoCodecType codecOf(uint8_t payloadType) const;

    /// Packets of unknown types are ignored.
    void add(const rtp::IncomingPacket& incoming, int64_t nowMs);
    FrameBuffer& frames() { return _frames; }

private:
    void addRedBlock(const rtp::RtpPacket& packet, const rtp::ExtensionValues& extensions, int64_t nowMs);
    void addMedia(const rtp::RtpPacket& packet, const rtp::ExtensionValues& extensions, int64_t nowMs);

    rtp::Receiver& _receiver;
    std::map<uint8_t, VideoCodecType> _codecs;
    rtp::UlpfecDecoder _fec;
    FrameBuffer _frames;
};

} // namespace qivmme
