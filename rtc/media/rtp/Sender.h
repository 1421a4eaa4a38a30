#pragma once

#include "rtc/media/rtp/RtcpCompound.h"
#include "rtc/media/rtp/RtpPacket.h"
#include "rtc/media/rtp/Traffic.h"
#include "rtc/media/rtp/extension/ExtensionWriter.h"

#include <deque>
#include <utility>

namespace qivmme::rtp {

/// The SSRCs of one sender's streams differ only in so many of their lowest bits.
constexpr int StreamBits = 8;

/// The SSRC under which a stream's packets are sent again (RFC 4588), and the other way round.
constexpr uint32_t rtxCounterpart(uint32_t ssrc) {
    return ssrc ^ 0x80000000;
}

/// What goes into one packet.
struct Payload {
    rtc::ByteSpan data;
    uint8_t type = 0;
    uint32_t timestamp = 0;
    bool marker = false;
    /// The moment that the time stamp stands for, from which the peer keeps sound and picture together; else now.
    std::optional<int64_t> captureMs{};
    /// Each stream has an SSRC and sequence numbers of its own. Only layered video uses more than stream 0.
    uint8_t stream = 0;
    /// For the transport; it comes back with a packet that is sent again.
    uint32_t info = 0;
    PacketElements elements{};
};

struct OutgoingPacket {
    RtpPacket packet;
    uint32_t info = 0;
};

/// The sending half of a session: numbers packets, counts them, and keeps them for repetition.
class Sender {
public:
    /// Chooses its SSRC and sequence numbers at random.
    explicit Sender(int clockRate);

    uint32_t ssrc() const { return _ssrc; }
    bool owns(uint32_t ssrc) const { return ssrc >> StreamBits == _ssrc >> StreamBits; }
    void setClockRate(int clockRate) { _clockRate = clockRate; }
    ExtensionWriter& extensions() { return _extensions; }
    /// Keeps the packets of the last two seconds, to answer NACKs.
    void setHistory(bool on);
    /// Repeats packets under this payload type, and without one as they were.
    void setRtx(std::optional<uint8_t> payloadType) { _rtxType = payloadType; }

    /// The most that a packet, sent or repeated, is longer than its payload.
    size_t maxOverhead() const;
    /// The payload must leave the packet within MaxPacketLength.
    OutgoingPacket send(const Payload& payload, int64_t nowMs);
    /// Those asked for that are still kept, and were not repeated within the last round trip. Repetitions never take
    /// more of the rate than the media does.
    std::vector<OutgoingPacket> resend(const Nack& nack, int rttMs, int64_t nowMs);
    /// Whether a packet was asked for since the last call that can't be repeated, or was repeated twice in vain.
    bool takeRepairFailed() { return std::exchange(_repairFailed, false); }
    /// An empty packet that keeps a NAT's mapping open, when nothing has been sent for `intervalMs`.
    std::optional<OutgoingPacket> keepAlive(uint8_t payloadType, int64_t intervalMs, int64_t nowMs);

    /// One for each stream that has sent lately.
    std::vector<SenderReport> reports(uint64_t ntpTime, int64_t nowMs) const;
    const Traffic& sent() const { return _sent; }
    const Traffic& resent() const { return _resent; }

private:
    struct Kept {
        OutgoingPacket outgoing;
        int64_t sentMs = 0;
        std::optional<int64_t> resentMs{};
        int repetitions = 0;
    };
    struct Stream {
        uint16_t nextSequence = 0;
        uint16_t nextRtxSequence = 0;
        uint32_t packets = 0;
        uint32_t octets = 0;
        int64_t lastSentMs = 0;
        /// With consecutive sequence numbers.
        std::deque<Kept> history{};
    };

    Stream& stream(uint8_t number);
    OutgoingPacket repetition(Stream& stream, const OutgoingPacket& original) const;

    const uint32_t _ssrc;
    int _clockRate;
    ExtensionWriter _extensions;
    bool _keepsHistory = false;
    std::optional<uint8_t> _rtxType;
    std::map<uint8_t, Stream> _streams;
    uint32_t _lastTimestamp = 0;
    int64_t _lastCaptureMs = 0;
    std::optional<int64_t> _lastSentMs;
    bool _repairFailed = false;
    Traffic _sent;
    Traffic _resent;
};

} // namespace qivmme::rtp
