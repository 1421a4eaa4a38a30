#pragma once

#include "rtc/src/client/qod/QodPacket.h"

#include <array>

// The control datagram of a room: the sender's index, the type byte 5, and a list of items, each a type, a length and
// a value.
namespace rtc::qod {

/// What one side has received of the other's packets.
struct ReportBlock {
    /// Since the report before, in 255ths.
    uint8_t fractionLost = 0;
    uint32_t cumulativeLost = 0;
    uint32_t extendedHighestSeq = 0;
    uint32_t jitterMs = 0;
    /// The time in the newest sender report that has arrived, and the milliseconds since it did.
    uint32_t lastSenderReport = 0;
    uint32_t delaySinceLastSenderReport = 0;

    bool operator==(const ReportBlock&) const = default;
};

struct SenderReport {
    uint32_t packets = 0;
    uint32_t bytes = 0;
    /// The sender's wall-clock milliseconds.
    uint32_t time = 0;

    bool operator==(const SenderReport&) const = default;
};

struct KeyFrameRequest {
    uint16_t targetIndex = 0;
    PacketType streamType = PacketType::Camera;
    uint8_t counter = 0;

    bool operator==(const KeyFrameRequest&) const = default;
};

/// The application types of a WAD.
inline constexpr uint16_t kWADVideo = 1;
inline constexpr uint16_t kWADSCREEN = 2;
inline constexpr uint16_t WadFrameRate = 3;

/// A small message that is repeated until it is acknowledged. Only the newest of each application type counts.
struct Wad {
    static constexpr size_t MaxData = 1019;

    uint16_t appType = 0;
    uint16_t seq = 0;
    Bytes data{};

    bool operator==(const Wad&) const = default;
};

struct WadAck {
    uint16_t appType = 0;
    uint16_t seq = 0;

    bool operator==(const WadAck&) const = default;
};

/// The temporal level that is wanted of each spatial layer; 0 for none.
using LayerLevels = std::array<uint8_t, 4>;

/// The data of a WAD of the types kWADVideo and kWADSCREEN.
struct LayerRequest {
    uint16_t toIndex = 0;
    LayerLevels levels{};
    bool needIDR = false;

    /// Bytes that are missing read as zero.
    static LayerRequest decode(ByteSpan data);
    Bytes encode() const;
};

/// The items of one control datagram. Of several items of a type the last counts, but lists of missing packets add up.
struct QodcInfo {
    static constexpr size_t MaxNacks = 256;

    uint16_t senderIndex = 0;
    std::optional<SenderReport> senderReport{};
    /// Travels inside the sender report if there is one, else as a receiver report.
    std::optional<ReportBlock> reportBlock{};
    std::optional<KeyFrameRequest> keyFrameRequest{};
    std::optional<Wad> wad{};
    std::optional<WadAck> wadAck{};
    /// The bit/s that the peer is asked to send.
    std::optional<uint32_t> bitrate{};
    /// Sequence numbers that are missing, the oldest first.
    std::vector<uint16_t> nacks{};
    std::optional<Bytes> appData{};

    bool operator==(const QodcInfo&) const = default;
};

/// Nothing when this is no control datagram or an item runs past its end. Unknown and short items are skipped.
std::optional<QodcInfo> parseQodc(ByteSpan datagram);
/// At most 1399 bytes: application data that doesn't fit is left out, and so are NACKs beyond 62 pairs. Nothing for a
/// WAD that is too long.
std::optional<Bytes> buildQodc(const QodcInfo& info);

} // namespace rtc::qod
