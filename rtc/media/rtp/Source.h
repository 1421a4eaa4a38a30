#pragma once

#include "rtc/media/rtp/RtcpCompound.h"
#include "rtc/media/rtp/RtpPacket.h"

#include <bitset>
#include <map>

namespace qivmme::rtp {

/// What has been received from one SSRC: its loss and jitter (RFC 3550, A.1 to A.8), and which packets are missing.
class Source {
public:
    enum class Order { InOrder, Late, Duplicate };

    /// A jump of the sequence numbers is taken for a new start, not for loss, once the next packet confirms it; so is
    /// any gap with `afterPause`. None for a packet that is not believed.
    std::optional<Order> add(const RtpPacket& packet, int clockRate, bool afterPause, int64_t nowMs);
    /// A packet that was lost on the way but has been rebuilt, so that it need not be asked for.
    void addRepaired(uint16_t sequence);

    /// None of the packets that are missing now will be asked for.
    void giveUpMissing() { _missing.clear(); }
    /// The missing packets that it is time to ask for, for the first time or again.
    std::vector<uint16_t> takeDueNacks(int rttMs, int64_t nowMs);
    /// Its fraction lost is that since the last call. Without the fields about the sender report.
    ReportBlock takeReport(uint32_t ssrc);

    int64_t expected() const { return _expected; }
    int64_t lost() const { return _expected - _received; }
    uint32_t extendedHighestSequence() const { return static_cast<uint32_t>(_highest); }
    uint32_t jitter() const { return static_cast<uint32_t>(_jitter); }
    int64_t lastArrivalMs() const { return _lastArrivalMs; }
    uint8_t lastPayloadType() const { return _lastPayloadType; }
    /// How much longer the last packet took than the one before; none unless it came in order with a new time stamp.
    std::optional<int> transitChangeMs() const { return _transitChangeMs; }

private:
    static constexpr int Window = 2048;

    struct Missing {
        int64_t noticedMs = 0;
        std::optional<int64_t> askedMs{};
    };

    void restart(uint16_t sequence);
    void advanceTo(int64_t sequence, int64_t nowMs);
    void measureJitter(uint32_t timestamp, int clockRate, int64_t nowMs);

    int64_t _first = 0;
    int64_t _highest = 0;
    std::bitset<Window> _seen;
    std::optional<uint16_t> _confirmsJump;
    std::map<int64_t, Missing> _missing;

    int64_t _expected = 0;
    int64_t _received = 0;
    int64_t _expectedAtReport = 0;
    int64_t _lostAtReport = 0;

    double _jitter = 0;
    std::optional<uint32_t> _timedStamp;
    int64_t _timedArrivalMs = 0;
    std::optional<int> _transitChangeMs;
    int64_t _lastArrivalMs = 0;
    uint8_t _lastPayloadType = 0;
};

} // namespace qivmme::rtp
