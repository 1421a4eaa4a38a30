#pragma once

#include "rtc/media/api/VideoObservers.h"
#include "rtc/media/rtp/SilenceWatch.h"

namespace qivmme {

/// Works out what a network observer is told about packets that come and stay away. It is given the time.
class PacketTimeouts {
public:
    /// A time of 0 is never reported.
    void setLimits(int64_t longMs, int64_t shortMs, int64_t nowMs) {
        _longMs = longMs;
        _long.start(longMs, nowMs);
        _short.start(shortMs, nowMs);
    }

    /// Receiving starts: the next packet is the first.
    void restart(int64_t nowMs) {
        _heard = false;
        _long.onPacket(nowMs);
        _short.onPacket(nowMs);
    }

    void onRtp(int64_t nowMs) {
        const bool wasTimedOut = _long.onPacket(nowMs);
        const bool wasPaused = _short.onPacket(nowMs);
        if (!std::exchange(_heard, true))
            _events.push_back(PacketTimeoutKind::FirstPacket);
        if (wasTimedOut || wasPaused)
            _events.push_back(PacketTimeoutKind::PacketsAgain);
    }

    void onRtcp(int64_t nowMs) {
        _rtcp.start(_longMs, nowMs);
        _rtcp.onPacket(nowMs);
    }

    /// What has happened since the last call.
    std::vector<PacketTimeoutKind> poll(int64_t nowMs) {
        if (_heard && _short.poll(nowMs))
            _events.push_back(PacketTimeoutKind::Paused);
        if (_long.poll(nowMs))
            _events.push_back(PacketTimeoutKind::TimedOut);
        if (_longMs > 0 && _rtcp.poll(nowMs))
            _events.push_back(PacketTimeoutKind::RtcpTimedOut);
        return std::exchange(_events, {});
    }

private:
    int64_t _longMs = 0;
    bool _heard = false;
    rtp::SilenceWatch _long;
    rtp::SilenceWatch _short;
    rtp::SilenceWatch _rtcp;
    std::vector<PacketTimeoutKind> _events;
};

} // namespace qivmme
