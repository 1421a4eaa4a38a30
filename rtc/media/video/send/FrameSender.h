#pragma once

#include "rtc/media/rate/LossProtection.h"
#include "rtc/media/rtp/Sender.h"
#include "rtc/media/video/codecs/Coding.h"
#include "rtc/media/video/send/EncodedFrame.h"

namespace qivmme {

/// Turns frames into RTP packets, and protects those of the lowest temporal level with FEC. In layered video each level
/// of each spatial layer is an RTP stream of its own, so that what a forwarder leaves out makes no gap in the rest. It
/// has no lock.
class FrameSender {
public:
    struct FecTypes {
        uint8_t red = 0;
        uint8_t ulpfec = 0;
    };

    explicit FrameSender(rtp::Sender& sender) : _sender(sender) {}

    void setCodec(const VideoCodec& codec);
    /// The length of a whole packet.
    void setMtu(size_t bytes) { _mtu = bytes; }
    /// What an encryption adds to each packet.
    void setTrailerLength(size_t bytes) { _trailerLength = bytes; }
    /// With these, all packets are wrapped in RED, also while no FEC is made.
    void setFec(std::optional<FecTypes> types) { _fecTypes = types; }
    void setProtection(const Protection& protection) { _protection = protection; }
    /// Takes the place of the protection's factors.
    void setFixedFactor(std::optional<uint8_t> factor) { _fixedFactor = factor; }

    /// The longest payload that a packet holds.
    size_t maxPayload() const;
    std::vector<rtp::OutgoingPacket> packetise(const EncodedFrame& frame, int64_t nowMs);

    const rtp::Traffic& fecSent() const { return _fecSent; }

private:
    struct Numbering {
        uint16_t next = 0;
        /// By temporal level, the number of the last frame that has this level or a lower one.
        std::array<uint16_t, 16> lastUpTo{};
    };

    FramePlace number(const LayerInfo& layer);
    void protect(std::vector<rtp::OutgoingPacket>& packets, rtp::Payload payload, uint8_t factor, int64_t nowMs);

    rtp::Sender& _sender;
    VideoCodec _codec;
    const Coding* _coding = nullptr;
    size_t _mtu = 1400;
    size_t _trailerLength = 0;
    std::optional<FecTypes> _fecTypes;
    Protection _protection;
    std::optional<uint8_t> _fixedFactor;
    std::array<Numbering, MaxSpatialLayers> _numbering;
    rtp::Traffic _fecSent;
};

} // namespace qivmme
