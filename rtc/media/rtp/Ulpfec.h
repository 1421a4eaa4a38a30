#pragma once

#include "rtc/media/rtp/RtpPacket.h"

#include <deque>

// Forward error correction by parity packets (RFC 5109), with one level of protection. The packets that it protects and
// rebuilds are those inside their RED wrapping.
namespace qivmme::rtp {

/// The most that a FEC payload is longer than the longest packet it protects, that packet's fixed header not counted.
constexpr size_t MaxUlpfecHeaderLength = 18;

/// The FEC payloads for packets of one source with consecutive sequence numbers: `factor` of them for 255 packets,
/// rounded up. Neighbours go into different payloads, so that a burst of losses can be repaired.
std::vector<rtc::Bytes> makeUlpfec(std::span<const RtpPacket> packets, uint8_t factor);

/// Rebuilds lost packets. It keeps the last 512 media packets and 128 FEC payloads.
class UlpfecDecoder {
public:
    /// Both give the packets that can be rebuilt now.
    std::vector<RtpPacket> addMedia(const RtpPacket& packet);
    /// A malformed payload is ignored.
    std::vector<RtpPacket> addFec(uint32_t ssrc, rtc::ByteSpan payload);

private:
    /// The parity over the packets that are still missing: each one that arrives is taken out of it.
    struct Parity {
        uint32_t ssrc = 0;
        uint16_t base = 0;
        /// Bit n stands for the packet `base` + n.
        uint64_t missing = 0;
        rtc::Bytes bits{};

        void takeOut(const RtpPacket& packet);
        std::optional<RtpPacket> rebuild() const;
    };

    void keep(const RtpPacket& packet);
    std::vector<RtpPacket> rebuildAll();

    std::deque<RtpPacket> _media;
    std::deque<Parity> _parities;
};

} // namespace qivmme::rtp
