#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <array>
#include <optional>

// Every datagram of a room is either a QOD packet (a 12-byte header and an RTP packet) or a QODC control datagram. The
// low four bits of the third byte tell them apart.
namespace rtc::qod {

inline constexpr size_t HeaderSize = 12;
inline constexpr size_t ControlHeaderSize = 3;
inline constexpr size_t Mtu = 1400;
inline constexpr size_t MaxPayload = Mtu - HeaderSize;
/// We make none that is longer: with all the headers around it, it passes a tunnel that takes 1280 bytes.
inline constexpr size_t MaxOwnPayload = 1200;

/// Types 0 and 4 are media too, for which this client has no stream.
enum class PacketType : uint8_t { Audio = 1, Camera = 2, Screen = 3, Control = 5, Padding = 6 };

struct QodHeader {
    uint16_t senderIndex = 0;
    uint8_t layerId = 0;
    PacketType type = PacketType::Padding;
    uint8_t flagByte = 0;
    /// The sender's wall-clock milliseconds.
    uint32_t sendTime = 0;
    /// 0 on padding.
    uint16_t seq = 0;
};

/// The bits of a video packet's flag byte that say which layer it is.
struct LayerFlags {
    explicit LayerFlags(uint8_t flagByte)
        : spatial(flagByte >> 2 & 3), highestSpatial(flagByte >> 4 & 3), isSwitchingPoint(flagByte & 0x40) {}

    int spatial;
    /// Of those that the sender encodes.
    int highestSpatial;
    /// It belongs to a key frame.
    bool isSwitchingPoint;
};

struct QodHeaderInfo : QodHeader {
    /// What the header announces, or else all that follows it.
    size_t payloadLength = 0;
};

bool IsQodcPacket(ByteSpan datagram);
bool IsQodPacket(ByteSpan datagram);

/// The sender's index, if this is a control datagram.
std::optional<uint16_t> ParseQodcHeader(ByteSpan datagram);
/// Nothing unless this is a QOD packet that holds the payload which it announces.
std::optional<QodHeaderInfo> ParseQodHeader(ByteSpan datagram);

/// Room for the largest packet.
using PacketBuffer = std::array<uint8_t, Mtu>;

/// Writes the header and the payload behind it, which has at most MaxPayload bytes. Gives what it has written.
ByteSpan writeQodPacket(const QodHeader& header, ByteSpan payload, PacketBuffer& buffer);
/// A padding packet with `payloadLength` bytes of zeros; without any it is a keepalive.
Bytes buildPadding(uint16_t senderIndex, uint32_t sendTime, uint16_t payloadLength);

} // namespace rtc::qod
