#pragma once

#include "rtc/media/rtp/Source.h"
#include "rtc/media/rtp/Traffic.h"

namespace qivmme::rtp {

/// How one direction of a session is doing, over all its sources.
struct Statistics {
    /// Of 256 and of 100, lately.
    uint8_t fractionLost = 0;
    uint32_t lossPercent = 0;
    uint32_t cumulativeLost = 0;
    /// With several sources, that of the first one plus all that the others have sent.
    uint32_t extendedHighestSequence = 0;
    uint32_t jitter = 0; ///< in units of the RTP clock
};

struct IncomingPacket {
    /// A packet that came by RTX is the original again.
    RtpPacket packet;
    ExtensionValues extensions{};
    bool newSource = false;
    /// False for one that was overtaken or repeated.
    bool inOrder = false;
    /// See Source::transitChangeMs.
    std::optional<int> transitChangeMs{};
};

/// The receiving half of a session: checks packets, counts them, and knows which are missing. It follows at most 32
/// sources, and forgets the one that has been silent for longest.
class Receiver {
public:
    explicit Receiver(int clockRate) : _clockRate(clockRate) {}

    void setClockRate(int clockRate) { _clockRate = clockRate; }
    ExtensionMap& extensions() { return _extensions; }
    void setRtx(std::optional<uint8_t> payloadType) { _rtxType = payloadType; }
    /// For layers that a forwarder switches on and off: the gap after so long a silence of one source is no loss.
    void setPauseLength(std::optional<int64_t> ms) { _pauseMs = ms; }
    /// For sound, which can't wait so long: what one source's silence of that length has swallowed isn't asked for.
    void setOutageLength(std::optional<int64_t> ms) { _outageMs = ms; }

    /// None for a packet that is malformed, a duplicate, or far out of sequence.
    std::optional<IncomingPacket> receive(rtc::Bytes bytes, int64_t nowMs);
    void addRepaired(const RtpPacket& packet);

    /// The source of the last packet.
    std::optional<uint32_t> ssrc() const { return _lastSsrc; }
    /// The loss is that of the last two to four seconds. None before the first packet.
    std::optional<Statistics> statistics() const;
    const Traffic& received() const { return _received; }

    std::vector<Nack> takeDueNacks(int rttMs, int64_t nowMs);
    /// One for each source that has been heard lately.
    std::vector<ReportBlock> takeReports(int64_t nowMs);

private:
    struct Totals {
        int64_t expected = 0;
        int64_t lost = 0;
    };

    std::optional<IncomingPacket> receiveRtx(const RtpPacket& packet);
    Source& source(uint32_t ssrc);

    int _clockRate;
    ExtensionMap _extensions;
    std::optional<uint8_t> _rtxType;
    std::optional<int64_t> _pauseMs;
    std::optional<int64_t> _outageMs;
    std::map<uint32_t, Source> _sources;
    std::optional<uint32_t> _lastSsrc;
    Traffic _received;

    uint16_t _firstSequence = 0;
    Totals _totals;
    /// The totals at the start of the present period, and of the one before.
    Totals _periodStart;
    Totals _windowStart;
    int64_t _periodStartMs = 0;
};

} // namespace qivmme::rtp
