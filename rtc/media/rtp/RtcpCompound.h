#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <optional>
#include <string>

namespace qivmme::rtp {

struct SenderReport {
    uint32_t ssrc = 0;
    uint64_t ntpTime = 0;
    uint32_t rtpTime = 0;
    uint32_t packets = 0;
    uint32_t octets = 0;

    bool operator==(const SenderReport&) const = default;
};

/// What a receiver says about the source `ssrc`.
struct ReportBlock {
    uint32_t ssrc = 0;
    uint8_t fractionLost = 0;
    int32_t cumulativeLost = 0;
    uint32_t extendedHighestSequence = 0;
    uint32_t jitter = 0;
    /// The middle 32 bits of the last sender report's NTP time, and how long ago it came in 1/65536 s.
    uint32_t lastSenderReport = 0;
    uint32_t delaySinceSenderReport = 0;

    bool operator==(const ReportBlock&) const = default;
};

struct RtcpApp {
    uint8_t subtype = 0; ///< 0 to 31
    uint32_t name = 0;
    rtc::Bytes data; ///< whole 32-bit words

    bool operator==(const RtcpApp&) const = default;
};

struct Nack {
    uint32_t ssrc = 0;
    std::vector<uint16_t> sequences;

    bool operator==(const Nack&) const = default;
};

struct FullIntraRequest {
    uint32_t ssrc = 0;
    uint8_t number = 0; ///< the same in a repetition

    bool operator==(const FullIntraRequest&) const = default;
};

/// Names a received picture to its sender, in the bits that the codec's payload format has for it.
struct ReferenceSelection {
    uint32_t ssrc = 0;
    uint8_t payloadType = 0;
    rtc::Bytes picture;

    bool operator==(const ReferenceSelection&) const = default;
};

struct RateLimit {
    uint32_t ssrc = 0;
    uint32_t bps = 0;

    bool operator==(const RateLimit&) const = default;
};

/// What one RTCP datagram says (RFC 3550, 4585, 5104, and the receiver's estimated maximum bit rate).
struct RtcpCompound {
    uint32_t ssrc = 0; ///< of whoever sent it
    std::vector<SenderReport> senderReports{};
    std::vector<ReportBlock> reportBlocks{}; ///< at most 31 are written
    std::string cname{};
    std::vector<Nack> nacks{};
    std::optional<uint32_t> pictureLoss{}; ///< of this source
    std::optional<FullIntraRequest> fullIntraRequest{};
    std::optional<RateLimit> tmmbr{};
    std::optional<RateLimit> tmmbn{};
    std::optional<RateLimit> remb{};
    std::optional<ReferenceSelection> referenceSelection{};
    std::vector<RtcpApp> apps{};
    bool bye = false;

    /// None when any packet of it is malformed. Packets of unknown kinds are skipped.
    static std::optional<RtcpCompound> parse(rtc::ByteSpan datagram);
    rtc::Bytes write() const;

    bool operator==(const RtcpCompound&) const = default;
};

} // namespace qivmme::rtp
