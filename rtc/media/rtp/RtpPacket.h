#pragma once

#include "rtc/media/rtp/extension/ExtensionValues.h"

namespace qivmme::rtp {

constexpr size_t FixedHeaderLength = 12;
/// No packet that we send or accept is longer.
constexpr size_t MaxPacketLength = 1500;

constexpr bool isPayloadType(int type) {
    return type >= 0 && type <= 127;
}

/// Tells RTCP from RTP where both share a port or a transport (RFC 5761).
bool isRtcp(rtc::ByteSpan packet);

/// A well-formed RTP packet (RFC 3550) that owns its bytes.
class RtpPacket {
public:
    /// None for a packet of another version, one that is too long, or one whose lengths don't add up.
    static std::optional<RtpPacket> parse(rtc::Bytes bytes);

    bool marker() const { return (_bytes[1] & 0x80) != 0; }
    uint8_t payloadType() const { return _bytes[1] & 0x7F; }
    uint16_t sequence() const;
    uint32_t timestamp() const;
    uint32_t ssrc() const;
    /// Without the padding.
    rtc::ByteSpan payload() const { return rtc::ByteSpan(_bytes).subspan(_headerLength, _payloadLength); }
    ExtensionValues extensions(const ExtensionMap& map) const;
    const rtc::Bytes& bytes() const { return _bytes; }

    /// The same header in front of another payload.
    RtpPacket withPayload(uint8_t payloadType, rtc::ByteSpan payload) const;
    void setSequence(uint16_t sequence);
    void setSsrc(uint32_t ssrc);

private:
    RtpPacket() = default;

    rtc::Bytes _bytes;
    size_t _headerLength = 0;
    size_t _payloadLength = 0;
    /// Of the elements that end the header, if they are of the one-byte form.
    size_t _elementsLength = 0;
};

} // namespace qivmme::rtp
