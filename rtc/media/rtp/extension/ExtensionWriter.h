#pragma once

#include "rtc/media/rtp/extension/ApplicationDataQueue.h"

namespace rtc {
class ByteWriter;
}

namespace qivmme::rtp {

/// What a packetiser says about the elements of one packet.
struct PacketElements {
    /// Send the orientation with the frame's last packet, even if it has not changed.
    bool forceOrientation = false;
    bool sendNowPermitted = false;
    std::optional<uint16_t> pictureId{};
    /// The byte of RFC 6464: bit 7 for speech, then the level in -dBov.
    std::optional<uint8_t> audioLevel{};
};

/// Decides which elements a sender's packets carry, and writes them. It has no lock of its own.
class ExtensionWriter {
public:
    ExtensionMap& map() { return _map; }

    void setTransmissionOffset(uint32_t offset) { _transmissionOffset = offset; }
    void SetEncodeRotateAngle(Orientation orientation) { _orientation = orientation; }
    /// Sent every 200 ms while its bit rate is not 0.
    void setAudioArs(AudioArs ars) { _audioArs = ars; }
    /// See ApplicationDataQueue::set. Gives 0, or -1 for more than 15 bytes.
    int SetRTPApplicationSpecificData(uint8_t subtype, rtc::ByteSpan data, uint8_t repeatCount, bool sendNow);

    /// Appends the block to a packet's header and gives its length, or 0 when no element is due.
    uint16_t BuildHeaderExtensionBlock(rtc::Bytes& packet, bool marker, const PacketElements& elements, int64_t nowMs);
    /// The longest block that the registered types can make.
    size_t maxBlockLength() const;

private:
    void writeElement(rtc::ByteWriter& out, int id, bool marker, const PacketElements& elements, int64_t nowMs);

    ExtensionMap _map;
    ApplicationDataQueue _applicationData;
    uint32_t _transmissionOffset = 0;
    Orientation _orientation;
    Orientation _sentOrientation;
    AudioArs _audioArs;
    std::optional<int64_t> _audioArsSentMs;
};

} // namespace qivmme::rtp
